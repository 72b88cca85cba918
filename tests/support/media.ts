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

/** How bright a sheet of paper is, of 1023, where a screen's white is not the brightest. */
const PAPER = { 'arib-std-b67': 721, smpte2084: 573 };

export const BRIGHT_COLOURS = Object.keys(PAPER) as (keyof typeof PAPER)[];

export const filmPaper = (folder: string, transfer: keyof typeof PAPER): Promise<string> => {
  const grey = `lutyuv=y=${PAPER[transfer]}:u=512:v=512`;
  return makeMedia(
    folder,
    `${transfer}.mp4`,
    ...['-f', 'lavfi', '-i', `color=s=320x180:d=1,format=yuv420p10le,${grey}`],
    ...['-color_trc', transfer, '-colorspace', 'bt2020nc', '-color_primaries', 'bt2020'],
  );
};

/** A clip of a camcorder whose light flickers between the halves of each picture. */
export const filmInHalves = (folder: string): Promise<string> => {
  const flicker = "color=s=320x180:r=50:d=1,geq=lum='20+mod(N*37,200)':cb=128:cr=128";
  const halves = ['-vf', 'interlace=lowpass=0', '-flags', '+ilme+ildct', '-x264opts', 'tff=1'];
  return makeMedia(folder, 'halves.mp4', '-f', 'lavfi', '-i', flicker, ...halves);
};

/** How bright some lines in the middle of a film's first picture are, of 255. */
export const readGreys = async (film: string): Promise<number[]> => {
  const output = ['-vf', 'crop=2:16,format=gray', '-frames:v', '1', '-f', 'rawvideo', '-'];
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', film, ...output], {
    encoding: 'buffer',
  });
  return [...stdout];
};
