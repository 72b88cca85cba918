import type { MediaInput } from '../../../backend/tools/media-input.ts';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import type { RenderInput } from '../../../common/films/render-plan.ts';
import { type Job, resultKey, uploadKey } from '../../jobs/jobs.ts';
import type { Files } from '../../storage/files.ts';
import { publish } from '../../storage/records.ts';
import { type Film, planFilm } from './render-plan.ts';

/** As large as the copies that are sent up. */
const PREVIEW_SIZE = { width: 854, height: 480 };
const STALL_MS = 5 * 60_000;

/** Makes the film at once, from the uploaded copies: it is watched while the large one is made. */
export const renderFilm = async (
  job: Job,
  files: Files,
  film: Film,
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<void> => {
  const plan = planFilm(film, PREVIEW_SIZE);
  const inputOf = (input: RenderInput): MediaInput => {
    if (input.type === 'black')
      return { lavfi: `color=black:size=${input.size}:duration=${input.duration}` };
    const place = job.uploads.findIndex(({ filename }) => filename === input.name);
    const file = files.path(uploadKey(job.id, place));
    // Every input has its own decoder, and each thread of one holds frames.
    return input.type === 'clip' ? { file, options: ['-noautorotate', '-threads', '1'] } : { file };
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
