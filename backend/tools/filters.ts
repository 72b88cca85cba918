import type { HandRotation } from '../../common/bridge/media.ts';
import { within360 } from '../../common/picture/degrees.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';

/** A path as the value of an option inside a filter graph, quotes included. */
export const filterPath = (path: string): string =>
  `'${path.replaceAll('\\', '/').replaceAll(':', '\\:').replaceAll("'", "'\\\\\\''")}'`;

/** Turns the picture by hand, as the beginning of a filter; empty when it stays as it is. */
export const explicitRotationFilter = (rotation: HandRotation | undefined): string => {
  const degrees = within360(Number(rotation) || 0);
  if (degrees === 90) return 'transpose=1,';
  if (degrees === 180) return 'transpose=1,transpose=1,';
  return degrees === 270 ? 'transpose=2,' : '';
};

/** Fits a picture into a canvas, in even sizes; `dar` is its shape, however wide its pixels are. */
export const fitFilter = ({ width, height }: Canvas): string => {
  const sides = [`min(${width},${height}*dar)`, `min(${height},${width}/dar)`];
  return `scale=${sides.map((side) => `'2*round(${side}/2)'`).join(':')}`;
};

/** Makes a picture so wide, in the shape in which it is seen. */
export const widthFilter = (width: number): string => `scale=${width}:round(${width}/dar)`;

/** What a `scale` filter is told of its result. */
export const HD_COLOURS = 'out_color_matrix=bt709:out_range=tv';

/** Cameras sign their colours differently; a film has one signature. */
export const SIGNED = 'setparams=range=tv:color_primaries=bt709:color_trc=bt709:colorspace=bt709';

/**
 * Makes one picture of the two halves in which camcorders film it, as the beginning of a filter: what moved
 * in between has teeth. Empty for whole pictures.
 */
export const withoutTeeth = (isInterlaced = false): string =>
  isInterlaced ? 'bwdif=mode=send_frame:deint=interlaced,' : '';
