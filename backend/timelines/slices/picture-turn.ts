import type { ExportMedia } from '../../../common/films/export-media.ts';
import { within360 } from '../../../common/picture/degrees.ts';

/**
 * Editors turn a picture as its file says, and by a clip's own rotation after that. In a film the
 * rotation that a clip was given stands in place of its file's, which must be undone there.
 */

interface Size {
  width: number;
  height: number;
}

/** Of every timeline. */
const FRAME: Size = { width: 1920, height: 1080 };

export interface PictureTurn {
  /** Clockwise, besides what the file asks for; 0 for a clip that was given none. */
  degrees: number;
  /** How large it must be to be seen whole, beside the size that the editor gives it by itself. */
  scale: number;
}

const turnedBy = (degrees: number, { width, height }: Size): Size =>
  degrees % 180 === 90 ? { width: height, height: width } : { width, height };

const fitOf = ({ width, height }: Size): number =>
  Math.min(FRAME.width / width, FRAME.height / height);

export const pictureTurn = (
  rotation: number | null | undefined,
  media: ExportMedia | null | undefined,
): PictureTurn => {
  const { turned = 0, width, height, isFitted } = media ?? {};
  const degrees = within360((rotation ?? turned) - turned);
  const pixels = { width: width || FRAME.width, height: height || FRAME.height };
  const usual = isFitted ? fitOf(turnedBy(turned, pixels)) : 1;
  return { degrees, scale: fitOf(turnedBy(turned + degrees, pixels)) / usual };
};
