/*
 * Renders each segment of a cut into a silent piece of its own, then joins the pieces and lays the
 * mixed sound beneath them. The pieces leave the encoder with the same size, rate and pixel
 * format, which lets the join copy the pictures instead of encoding them again. Rendering accounts
 * for the first nine tenths of the reported progress and the join for the last. The pieces live in
 * a folder beside the target, which is removed however the work ends.
 */
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { concatEntry } from '../../../backend/tools/concat-list.ts';
import { explicitRotationFilter } from '../../../backend/tools/filters.ts';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import { runJobs } from '../../../backend/tools/run-jobs.ts';
import { createSlots } from '../../../backend/tools/slots.ts';
import { layeredSound, type SoundPiece } from '../../../backend/tools/sound-track.ts';
import type { MulticamSegment } from '../../../common/films/multicam-cut.ts';
import { publish } from '../../storage/records.ts';

/** As large as the copies that are sent up. */
const SIZE = { width: 854, height: 480 };
const STALL_MS = 5 * 60_000;
const RENDERED_AT_ONCE = 3;

export type CutFilm = {
  segments: MulticamSegment[];
  /** What is heard at once: the voices, and the room below them. */
  sound: SoundPiece[][];
  fps: number;
  pathOf: (file: string) => string;
};

const renderSegment = async (
  segment: MulticamSegment,
  { fps, pathOf }: CutFilm,
  target: string,
  signal: AbortSignal,
): Promise<void> => {
  const { src, in: start, dur, black, straighten } = segment;
  const { width, height } = SIZE;
  // Joined by commas, as FFmpeg separates filters. The last picture is repeated without end, so a
  // clip that runs out early still fills its segment; the frame count in the output is what stops
  // it.
  const filters = [
    `setpts=PTS-STARTPTS,fps=${fps}`,
    `${explicitRotationFilter(straighten as 0)}scale='trunc(iw*sar/2)*2':ih,setsar=1`,
    `scale=${width}:${height}:force_original_aspect_ratio=decrease:force_divisible_by=2`,
    `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2,setsar=1,format=yuv420p,tpad=stop_mode=clone:stop=-1`,
  ].join();
  // FFmpeg enters a clip at the next picture: from half a one before, that is the nearest.
  const from = Math.max(0, start - 0.5 / fps).toFixed(6);
  // Black comes at the right size and rate already, so it needs nothing but the pixel format of
  // the other pieces.
  const input = black
    ? { lavfi: `color=black:size=${width}x${height}:rate=${fps}` }
    : {
        file: pathOf(src),
        options: ['-noautorotate', '-threads', '1', '-ss', from],
      };
  // Length is counted in whole pictures: 1.5 seconds at 25 a second are 37.5, rounded to 38.
  await runFFmpeg({
    inputs: [input],
    output: [
      ...[
        '-an',
        '-vf',
        black ? 'format=yuv420p' : filters,
        '-frames:v',
        String(Math.round(dur * fps)),
      ],
      ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23', '-threads', '2', target],
    ],
    ...{ signal, stallMs: STALL_MS },
  });
};

/** Makes the film that is watched while the cut is judged, from the uploaded copies. */
export const renderCut = async (
  film: CutFilm,
  target: string,
  report: (share: number) => void,
  signal: AbortSignal,
): Promise<void> => {
  const { segments, sound } = film;
  const seconds = segments.reduce((sum, { dur }) => sum + dur, 0);
  // With the job's own files: what a killed service leaves here goes with the next attempt.
  const folder = `${target}.pieces`;
  await mkdir(folder, { recursive: true, mode: 0o700 });
  try {
    const pieces = segments.map((_, index) => join(folder, `${index}.mp4`));
    let done = 0;
    // Pieces may finish in any order. Their names come from the index, so the list below keeps the
    // order of the film.
    const jobs = segments.map((segment, index) => async () => {
      await renderSegment(segment, film, pieces[index] as string, signal);
      done += segment.dur;
      // Weighted by length: of segments of 2 and 6 seconds, the first one done reports 0.9 * 2 / 8
      // = 0.225.
      report((0.9 * done) / seconds);
    });
    await runJobs(createSlots(RENDERED_AT_ONCE), jobs);
    const concatList = join(folder, 'pieces.txt');
    await writeFile(concatList, pieces.map(concatEntry).join('\n'));
    const { inputs, graph } = layeredSound(sound, seconds);
    await publish(target, async (work) => {
      // The sound inputs come first, so the list of pieces has the index that equals their number:
      // after two of them it is 2:v.
      await runFFmpeg({
        inputs: [...inputs, { concatList }],
        output: [
          ...['-filter_complex', graph, '-map', `${inputs.length}:v`, '-map', '[mix]'],
          ...['-c:v', 'copy', '-c:a', 'aac', '-movflags', '+faststart', '-f', 'mp4', work],
        ],
        ...{ seconds, signal, stallMs: STALL_MS },
        onProgress: (share) => report(0.9 + 0.1 * share),
      });
    });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
};
