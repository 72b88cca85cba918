import type { ExportMedia } from '../../../common/films/export-media.ts';
import { nearestFrame } from '../../../common/films/shot-start.ts';
import type { AudioLane } from '../../../common/films/timeline-slices.ts';

type Place = Pick<AudioLane, 'tlStart' | 'tlEnd' | 'srcIn' | 'speed'>;

/** A part of a frame: lengths are told to a millionth of a second. */
const HAIR = 0.001;

/** How many frames of a piece lie behind the last whole one of its source. */
export const framesBehind = (
  { tlStart, tlEnd, srcIn, speed = 1 }: Place,
  duration: number,
  fps: number,
): number => {
  const length = nearestFrame(tlEnd * fps) - nearestFrame(tlStart * fps);
  const available = Math.floor((duration * fps) / speed + HAIR);
  return Math.max(0, nearestFrame((srcIn * fps) / speed) + length - available);
};

/**
 * Keeps a piece within its source. Whole frames can carry one that ends with its source over that
 * end: it begins a frame earlier then, in the film too. One that asks for more is shorter.
 */
export const withinSource = <Piece extends Place>(
  piece: Piece,
  media: Partial<Pick<ExportMedia, 'duration'>> | null | undefined,
  fps: number,
): Piece => {
  if (!media?.duration) return piece;
  const { tlStart, tlEnd, srcIn, speed = 1 } = piece;
  const sourceSeconds = speed / fps;
  const input = nearestFrame(srcIn / sourceSeconds);
  const length = nearestFrame(tlEnd * fps) - nearestFrame(tlStart * fps);
  const available = media.duration / sourceSeconds;
  if (input + length <= available + HAIR) return piece;
  const start = Math.max(0, input - 1);
  const over = Math.max(0, start + length - Math.ceil(available));
  return { ...piece, srcIn: start * sourceSeconds, tlEnd: tlEnd - over / fps };
};
