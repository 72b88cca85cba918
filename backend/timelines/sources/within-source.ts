import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { AudioLane } from '../../../common/films/timeline-slices.ts';
import { nearestFrame } from '../timeline-frames.ts';

type Place = Pick<AudioLane, 'tlStart' | 'tlEnd' | 'srcIn' | 'speed'>;

/**
 * Keeps a piece within its source. Whole frames can carry one that ends with its source over that
 * end: it begins a frame earlier then. One that asks for more is shorter.
 */
export const withinSource = <Piece extends Place>(
  piece: Piece,
  media: Pick<ExportMedia, 'duration'> | undefined,
  fps: number,
): Piece => {
  if (!media) return piece;
  const { tlStart, tlEnd, srcIn, speed = 1 } = piece;
  const sourceSeconds = speed / fps;
  const input = nearestFrame(srcIn / sourceSeconds);
  const length = nearestFrame(tlEnd * fps) - nearestFrame(tlStart * fps);
  const over = input + length - Math.ceil(media.duration / sourceSeconds);
  if (!(over > 0)) return piece;
  const earlier = Math.min(1, input);
  return {
    ...piece,
    srcIn: (input - earlier) * sourceSeconds,
    tlEnd: tlEnd - (over - earlier) / fps,
  };
};
