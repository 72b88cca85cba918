import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Makes a small media file with FFmpeg. */
export const makeMedia = async (folder: string, name: string, ...args: string[]) => {
  const path = join(folder, name);
  await run('ffmpeg', ['-v', 'error', '-y', ...args, path]);
  return path;
};

/** A colourful test picture, so many seconds long. */
export const video = (seconds: number, size = '320x180'): string[] => [
  ...['-f', 'lavfi', '-i', `testsrc2=size=${size}:rate=25:duration=${seconds}`],
  ...['-pix_fmt', 'yuv420p'],
];

export const tone = (seconds: number): string[] => [
  ...['-f', 'lavfi', '-i', `sine=440:duration=${seconds}`],
];
