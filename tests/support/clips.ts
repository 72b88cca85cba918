import { readFile, writeFile } from 'node:fs/promises';
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import { NUMBER_BITS } from './frame-number.ts';
import { makeMedia } from './media.ts';

const CLIP_WIDTH = 320;
const CLIP_HEIGHT = 180;
const BIT_WIDTH = CLIP_WIDTH / NUMBER_BITS;

export interface ClipOptions {
  frames?: number;
  fps?: number;
  /** Frames from one key frame to the next. */
  group?: number;
  bFrames?: number;
  indexInFront?: boolean;
  /** How the file says it is to be turned to the right: 0, 90, 180 or 270 degrees. */
  rotation?: number;
  encoder?: string[];
}

/** Writes the turn into the track's header, as a camera held upright does. */
export const turnClip = async (path: string, rotation: number): Promise<void> => {
  const bytes = await readFile(path);
  const matrix = bytes.indexOf('tkhd') + 4 + 4 + 36;
  const cos = Math.round(Math.cos((rotation * Math.PI) / 180)) * 0x10000;
  const sin = Math.round(Math.sin((rotation * Math.PI) / 180)) * 0x10000;
  bytes.writeInt32BE(cos, matrix);
  bytes.writeInt32BE(sin, matrix + 4);
  bytes.writeInt32BE(-sin, matrix + 12);
  bytes.writeInt32BE(cos, matrix + 16);
  await writeFile(path, bytes);
};

/** Where such a track holds the hour, minute, second, whether numbers are skipped, and the frame. */
const CAMERA_TIME = 13;

/** Moves a clip's timecode among the data that its camera recorded, where Sony's cameras have it. */
export const hideTimecode = async (path: string, timecode: string): Promise<void> => {
  const bytes = await readFile(path);
  const [hours, minutes, seconds, frames] = timecode.split(/[:;]/).map(Number);
  const data = Buffer.alloc(64);
  data.set(
    [hours, minutes, seconds, Number(timecode.includes(';')), frames] as number[],
    CAMERA_TIME,
  );
  bytes.write('free', bytes.indexOf('tref'));
  bytes.write('meta', bytes.indexOf('tmcd', bytes.indexOf('mdhd', bytes.lastIndexOf('trak'))));
  bytes.write('rtmd', bytes.indexOf('tmcd', bytes.lastIndexOf('stsd')));
  bytes.writeUInt32BE(data.length, bytes.lastIndexOf('stsz') + 8);
  bytes.writeUInt32BE(bytes.length + 8, bytes.lastIndexOf('stco') + 12);
  const box = Buffer.from('\0\0\0\0free');
  box.writeUInt32BE(box.length + data.length);
  await writeFile(path, Buffer.concat([bytes, box, data]));
};

/**
 * Makes a clip that carries its frame numbers in the picture: white and black blocks along the top
 * half, the lowest bit at the left; the bottom half is black.
 */
export const makeNumberedClip = async (
  folder: string,
  name: string,
  { frames = 200, fps = 25, group = 50, bFrames = 0, ...options }: ClipOptions = {},
): Promise<string> => {
  const bits = Array.from({ length: NUMBER_BITS }, (_, bit) => {
    const place = `x=${bit * BIT_WIDTH}:y=0:w=${BIT_WIDTH}:h=${CLIP_HEIGHT / 2}`;
    return `drawbox=${place}:color=white:t=fill:enable='mod(floor(n/${2 ** bit}),2)'`;
  });
  const encoder = options.encoder ?? ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '20'];
  const path = await makeMedia(
    folder,
    name,
    ...['-f', 'lavfi', '-i'],
    `color=black:s=${CLIP_WIDTH}x${CLIP_HEIGHT}:r=${fps}:d=${frames / fps}`,
    ...['-vf', bits.join(','), '-pix_fmt', 'yuv420p', ...encoder],
    ...['-g', `${group}`, '-keyint_min', `${group}`, '-sc_threshold', '0', '-bf', `${bFrames}`],
    ...(options.indexInFront ? ['-movflags', '+faststart'] : []),
  );
  if (options.rotation) await turnClip(path, options.rotation);
  return path;
};

/** The numbers that the frames of a film carry in their upper half, once it is cropped or turned. */
export const readNumbers = async (film: string, filters = 'null'): Promise<number[]> => {
  const { output } = await runFFmpeg({
    inputs: [{ file: film }],
    output: [
      ...['-map', '0:v', '-vf', `${filters},scale=${NUMBER_BITS}:2:flags=area`],
      ...['-f', 'rawvideo', '-pix_fmt', 'gray', '-'],
    ],
  });
  const frames = output.length / (2 * NUMBER_BITS);
  return Array.from({ length: frames }, (_, frame) => {
    const bits = [...output.subarray(2 * NUMBER_BITS * frame).subarray(0, NUMBER_BITS)];
    return bits.reduce((number, light, bit) => number + (light > 128 ? 2 ** bit : 0), 0);
  });
};
