import type { HandRotation } from '../../common/bridge/media.ts';

/** A path as the value of an option inside a filter graph, quotes included. */
export const filterPath = (path: string): string =>
  `'${path.replaceAll('\\', '/').replaceAll(':', '\\:').replaceAll("'", "'\\\\\\''")}'`;

/** Turns the picture by hand, as the beginning of a filter; empty when it stays as it is. */
export const explicitRotationFilter = (rotation: HandRotation | undefined): string => {
  const degrees = (((Number(rotation) || 0) % 360) + 360) % 360;
  if (degrees === 90) return 'transpose=1,';
  if (degrees === 180) return 'transpose=1,transpose=1,';
  return degrees === 270 ? 'transpose=2,' : '';
};
