import { resolve } from 'node:path';

/** What FFmpeg reads, with the options that belong in front of it. */
export type MediaInput = { options?: string[] } & (
  | { file: string }
  /** A picture or sound that FFmpeg makes itself. */
  | { lavfi: string }
  /** A list that this application wrote, of files to join. */
  | { concatList: string }
  /** H.264 that the run is fed with, of so many frames a second. */
  | { fedPictures: number }
);

/**
 * What cameras, recorders and their users' programs write. Formats that only name other files are none
 * of them: FFmpeg would open those, or wait for them as for a broadcast. Every input repeats the list,
 * and a command of Windows has 32,000 characters for all.
 */
const FORMATS = [
  ...['mov', 'matroska', 'mpegts', 'mpeg', 'avi', 'mxf', 'asf', 'flv', 'dv', 'gxf', 'r3d', 'm4v'],
  ...['wav', 'w64', 'aiff', 'caf', 'mp3', 'aac', 'ac3', 'flac', 'ogg', 'amr', 'ape', 'wv', 'au'],
  ...['image2', 'gif', 'mjpeg', 'jpeg_pipe', 'png_pipe', 'bmp_pipe', 'webp_pipe', 'tiff_pipe'],
].join();

/**
 * The arguments for a file that came from outside. A card may be a stranger's: a playlist under the
 * name of a clip would bring other films of this computer into the project.
 */
export const fileArguments = (file: string): string[] => [
  ...['-format_whitelist', FORMATS],
  // Of a whole path FFmpeg never takes the beginning for a protocol.
  ...['-i', resolve(file)],
];

export const inputArguments = (input: MediaInput): string[] => {
  const { options = [] } = input;
  if ('fedPictures' in input)
    return [...options, '-f', 'h264', '-framerate', String(input.fedPictures), '-i', 'pipe:0'];
  if ('lavfi' in input) return [...options, '-f', 'lavfi', '-i', input.lavfi];
  if ('file' in input) return [...options, ...fileArguments(input.file)];
  // The files that the list names are held to the same formats.
  const list = ['-f', 'concat', '-safe', '0', '-format_whitelist', `concat,${FORMATS}`];
  return [...options, ...list, '-i', resolve(input.concatList)];
};
