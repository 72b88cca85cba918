import { extname } from 'node:path';

const SUFFIXES = ['.mp4', '.mov', '.m4v', '.mxf', '.mkv', '.mts', '.m2ts'];

/** Whether a reel can be made of the file. */
export const isReelVideo = (path: string): boolean =>
  SUFFIXES.includes(extname(path).toLowerCase());
