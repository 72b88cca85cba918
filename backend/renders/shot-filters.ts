import { type ColorGrade, colorSaturationFilter } from '../../common/picture/color-grade.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { explicitRotationFilter, filterPath, fitFilter, SIGNED } from '../tools/filters.ts';

/** A stretch of source as a film plays it. */
export interface Shot {
  canvas: Canvas;
  fps: number;
  speed: number;
  /** Seconds that are read before it begins. */
  lead?: number;
  /** Seconds of source that it may use; its last frame stands for the rest. */
  sourceSeconds: number;
  /** Every picture stands at its time, as its sound does; else the first one begins the shot. */
  isSpoken?: boolean;
  /** Degrees to the right, besides those that the source itself asks for. */
  rotation?: number;
  /** The coding of the source's colours; without it they stay as they are. */
  matrix?: string;
  grade?: { color: ColorGrade; lutFile: string } | null;
}

const HD_COLOURS = 'out_color_matrix=bt709:out_range=tv';

/** Fits a picture into the canvas and its colours into HD's, where their coding is known. */
export const fitInto = ({ canvas, matrix }: Pick<Shot, 'canvas' | 'matrix'>): string =>
  `${fitFilter(canvas)}:${matrix ? `in_color_matrix=${matrix}:${HD_COLOURS}` : 'out_range=tv'}`;

/** The tables work on red, green and blue; the way back must be told, or the hues shift. */
const gradeFilters = ({ color, lutFile }: NonNullable<Shot['grade']>): string[] => [
  `lut1d=file=${filterPath(lutFile)}:interp=linear`,
  colorSaturationFilter(color),
  `scale=${HD_COLOURS}`,
];

/**
 * Editors and players show what stands at a frame's beginning, and FFmpeg the picture nearest to it,
 * also one that comes later. The rest to half a frame is for cameras whose pictures come late.
 */
const HELD_BACK = 0.4;

const playFilters = ({ fps, speed, lead = 0, sourceSeconds, isSpoken }: Shot): string[] => {
  const later = `${(HELD_BACK / fps).toFixed(6)}/TB`;
  if (isSpoken)
    return [`setpts=(PTS-${lead.toFixed(6)}/TB)/${speed}+${later}`, `fps=${fps}:start_time=0`];
  const stretch = `trim=start=${lead.toFixed(6)}:duration=${sourceSeconds.toFixed(4)}`;
  return [stretch, `setpts=(PTS-STARTPTS)/${speed}+${later}`, `fps=${fps}`];
};

/**
 * Plays the source at its speed, fits it into the canvas and holds its last frame for ever: the run
 * says how many frames it takes.
 */
export const shotFilters = (shot: Shot): string => {
  const { canvas, rotation, grade } = shot;
  return [
    ...playFilters(shot),
    `${explicitRotationFilter(rotation)}${fitInto(shot)}`,
    ...(grade ? gradeFilters(grade) : []),
    `pad=${canvas.width}:${canvas.height}:(ow-iw)/2:(oh-ih)/2`,
    'setsar=1',
    'format=yuv420p',
    SIGNED,
    'tpad=stop_mode=clone:stop=-1',
  ].join();
};

export const blackSource = ({ width, height }: Canvas, fps: number): string =>
  `color=black:s=${width}x${height}:r=${fps},format=yuv420p,${SIGNED}`;
