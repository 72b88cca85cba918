import type { MediaInput } from '../../../backend/tools/media-input.ts';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import type { RenderInput } from '../../../common/films/render-plan.ts';
import { type Job, resultKey, uploadKey } from '../../jobs/job.ts';
import type { Files } from '../../storage/files.ts';
import { publish } from '../../storage/records.ts';
import { type Film, planFilm, startOf } from './render-plan.ts';

/** As large as the copies that are sent up. */
const PREVIEW_SIZE = { width: 854, height: 480 };
const STALL_MS = 5 * 60_000;

/** A shot of the last minute of an hour begins there at once; some frames earlier, to find it by. */
const LEAD = 2;

/** Makes the film at once, from the uploaded copies: it is watched while the large one is made. */
export const renderFilm = async (
  job: Job,
  files: Files,
  film: Film,
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<void> => {
  const cuts = film.cuts.map((cut) => ({
    ...cut,
    skipped: Math.max(0, Math.floor(startOf(cut) - LEAD)),
  }));
  const plan = planFilm({ ...film, cuts }, PREVIEW_SIZE);
  const inputOf = (input: RenderInput, index: number): MediaInput => {
    if (input.type === 'black')
      return { lavfi: `color=black:size=${input.size}:duration=${input.duration}` };
    const place = job.uploads.findIndex(({ filename }) => filename === input.name);
    const file = files.path(uploadKey(job.id, place));
    if (input.type !== 'clip') return { file };
    const { skipped = 0 } = cuts[index - film.songs.length] ?? {};
    // Every input has its own decoder, and each thread of one holds frames.
    return { file, options: ['-noautorotate', '-threads', '1', '-ss', String(skipped)] };
  };
  await publish(files.path(resultKey(job.id, 'resultUrl')), async (work) => {
    await runFFmpeg({
      inputs: plan.inputs.map(inputOf),
      output: [
        ...['-filter_complex', plan.filter_complex, '-map', plan.map_v, '-map', plan.map_a],
        ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23', '-c:a', 'aac', '-shortest'],
        ...['-movflags', '+faststart', '-f', 'mp4', work],
      ],
      seconds: plan.output_sec,
      onProgress,
      signal,
      stallMs: STALL_MS,
    });
  });
};
