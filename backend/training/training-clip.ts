import { resolve } from 'node:path';
import type { TrainingShot } from '../../common/bridge/training.ts';
import { publishFile } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { scaleOriginal } from '../renders/original-pictures.ts';
import { usableCachedMovie } from '../renders/timeline-cache.ts';
import { enterClip } from '../tools/clip-entry.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';

const SECONDS = 2;

/** A source that ends early holds its last picture, so that each clip has its two seconds. */
const pictureAfter = async (source: string, lead: number): Promise<string> =>
  [
    `trim=start=${lead.toFixed(6)}`,
    'setpts=PTS-STARTPTS',
    await scaleOriginal(source, 'scale=1280:720:force_original_aspect_ratio=decrease'),
    'pad=1280:720:(ow-iw)/2:(oh-ih)/2',
    'fps=25',
    `tpad=stop_mode=clone:stop_duration=${SECONDS}`,
    `trim=duration=${SECONDS}`,
    'setpts=PTS-STARTPTS',
  ].join();

const ENCODER = [
  ...['-an', '-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '22'],
  ...['-movflags', '+faststart'],
];

/** Two seconds of a shot, from its original clip. */
export const renderTrainingClip = async (
  { file, start }: TrainingShot,
  target: string,
): Promise<string> => {
  const source = resolve(file);
  if ((await sizeOf(source)) === 0) throw new Error('Feedback source file not found');
  const { options, lead } = enterClip(source, Math.max(0, Number(start) || 0));
  try {
    await publishFile(target, async (work) => {
      const picture = await pictureAfter(source, lead);
      const output = ['-t', String(SECONDS), '-vf', picture, ...ENCODER, work];
      await runFFmpeg({ inputs: [{ options, file: source }], output });
      // Behind the end of its source FFmpeg finds no picture, and calls that done.
      if (!usableCachedMovie(work)) throw new Error('Feedback clip render failed');
    });
    return target;
  } catch (error) {
    if (!(error instanceof MediaToolError)) throw error;
    console.error('[training] a clip failed:', error.message);
    throw new Error('Feedback clip render failed');
  }
};
