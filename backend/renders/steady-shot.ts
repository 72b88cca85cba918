import type { Canvas } from '../../common/picture/render-canvas.ts';
import { withWorkFile, workPath } from '../files/publish.ts';
import { filterPath } from '../tools/filters.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { renderShot, type ShotRun } from './render-shot.ts';
import { type Shot, shotFilters } from './shot-filters.ts';

/** A shot without its camera's shaking: FFmpeg looks at it once for that, and renders it then. */

/** Frames before and after each one that tell where the camera was meant to look. */
const AROUND = 15;
/** Of the picture's height: what shakes more would be cut down too far. */
const MOST_SHIFT = 1 / 12;
/** So much of the work is looking. */
const LOOKING = 0.4;

const NOWHERE = ['-c:v', 'wrapped_avframe', '-f', 'null'];

const steadyFilter = (movements: string, { height }: Canvas): string => {
  const shift = Math.round(height * MOST_SHIFT);
  return `vidstabtransform=input=${movements}:smoothing=${AROUND}:maxshift=${shift}:optzoom=1:interpol=bicubic`;
};

/** False: this FFmpeg cannot do it, and the shot is as it was filmed. */
export const renderSteadyShot = async (
  shot: Shot,
  run: Omit<ShotRun, 'filters'>,
): Promise<boolean> => {
  const { target, onProgress } = run;
  const render = (steadying: string | undefined, own: Partial<ShotRun>) =>
    renderShot({ ...run, filters: shotFilters({ ...shot, steadying }), ...own });

  const look = async (movements: string): Promise<boolean> => {
    try {
      await render(`vidstabdetect=accuracy=9:stepsize=12:result=${movements}`, {
        ...{ encoder: NOWHERE, target: '-' },
        onProgress: (fraction) => onProgress?.(fraction * LOOKING),
      });
      return true;
    } catch (error) {
      if (error instanceof MediaToolError && error.errors.includes('No such filter')) return false;
      throw error;
    }
  };

  return withWorkFile(workPath(target), async (file) => {
    const movements = filterPath(file);
    const isKnown = await look(movements);
    await render(isKnown ? steadyFilter(movements, shot.canvas) : undefined, {
      onProgress: (fraction) => onProgress?.(LOOKING + fraction * (1 - LOOKING)),
    });
    return isKnown;
  });
};
