/*
 * Turns the wished stretches of original sound into FFmpeg inputs and filter chains.
 * `usableLiveSound` first drops what cannot be heard and settles the fades; `liveInput` and
 * `placeLiveSound` then rely on those limits without checking them again.
 */
import type { DraftLiveSound } from '../../common/bridge/renders.ts';
import { enterSound } from '../tools/clip-entry.ts';
import { ffmpegTime } from '../tools/ffmpeg-time.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { IN_STEREO } from '../tools/sound-filters.ts';
import { IN_TIME } from '../tools/sound-track.ts';
import { readStreams } from './sources.ts';

/** The day's own sound over a film's music. */

export interface LivePiece {
  path: string;
  /** Seconds of the source. */
  from: number;
  length: number;
  /** Seconds of the film. */
  at: number;
  fadeIn: number;
  fadeOut: number;
}

const usablePiece = async (sound: DraftLiveSound): Promise<LivePiece[]> => {
  const { path, inSec: from, outSec, tlStartSec: at, fadeInSec = 0, fadeOutSec = 0 } = sound;
  const length = outSec - from;
  // Written as a negation so that NaN is refused along with empty, reversed and negative
  // stretches.
  if (!(length > 0 && at >= 0)) return [];
  const found = await readStreams(path).catch(() => null);
  if (!found?.streams.some(({ codec_type }) => codec_type === 'audio')) return [];
  // Each fade gets at most half of the piece, so the two never overlap: with 3 seconds and fades
  // of 2, both become 1.5.
  const fadeIn = Math.min(fadeInSec, length / 2);
  const fadeOut = Math.min(fadeOutSec, length / 2);
  return [{ path, from, length, at, fadeIn, fadeOut }];
};

/** Those whose file is there and can be heard. */
export const usableLiveSound = async (sounds: DraftLiveSound[] = []): Promise<LivePiece[]> =>
  (await Promise.all(sounds.map(usablePiece))).flat();

export const liveInput = ({ path, from, length }: LivePiece): MediaInput => ({
  options: [...enterSound(from), '-t', ffmpegTime(length)],
  file: path,
});

const fade = (way: 'in' | 'out', start: number, seconds: number): string =>
  seconds > 0 ? `,afade=t=${way}:st=${start.toFixed(3)}:d=${seconds.toFixed(3)}` : '';

/** Brings a piece to its place in the film. */
export const placeLiveSound = ({ length, at, fadeIn, fadeOut }: LivePiece): string => {
  // Fades count from the piece's own start, so the delay comes last. It is in milliseconds: 2.5
  // seconds become 2500.
  const fades = fade('in', 0, fadeIn) + fade('out', length - fadeOut, fadeOut);
  return `aresample=${IN_TIME},${IN_STEREO}${fades},adelay=${Math.round(at * 1000)}:all=1`;
};
