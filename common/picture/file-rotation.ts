import { within360 } from './degrees.ts';

/** What FFprobe tells of a picture's rotation. */
export interface RotatedStream {
  side_data_list?: { rotation?: number | string }[];
  tags?: { rotate?: number | string };
}

/**
 * By how many whole degrees to the right a file asks its picture to be turned, from 0 to 359. FFmpeg
 * turns by the display matrix, whatever the older tag says beside it; the two count in opposite
 * directions.
 */
export const fileRotation = ({ side_data_list: sides = [], tags }: RotatedStream = {}): number => {
  const matrix = sides.map(({ rotation }) => Number(rotation)).find(Number.isFinite);
  const degrees = matrix === undefined ? Number(tags?.rotate) || 0 : -matrix;
  return within360(Math.round(degrees));
};
