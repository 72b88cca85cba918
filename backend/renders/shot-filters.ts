import { type ColorGrade, colorSaturationFilter } from '../../common/picture/color-grade.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { areBright, scaleFromBright } from '../tools/bright-colours.ts';
import type { ClipEntry } from '../tools/clip-entry.ts';
import {
  explicitRotationFilter,
  filterPath,
  fitFilter,
  HD_COLOURS,
  SIGNED,
} from '../tools/filters.ts';
import type { SourceColours } from './sources.ts';

/** A stretch of source as a film plays it. */
export interface Shot {
  canvas: Canvas;
  fps: number;
  speed: number;
  /** Where the source is entered, and how long before the stretch; at its beginning if it is absent. */
  entry?: Pick<ClipEntry, 'from' | 'lead'>;
  /** Seconds of source that it may use; its last frame stands for the rest. */
  sourceSeconds: number;
  /** The source's pictures a second; as many as the film's if it is absent or 0. */
  rate?: number;
  /** Degrees to the right, besides those that the source itself asks for. */
  rotation?: number;
  /** The coding of the source's colours; without it they stay as they are. */
  colours?: SourceColours;
  grade?: { color: ColorGrade; lutFile: string } | null;
}

/** Fits a picture into the canvas and its colours into HD's, where their coding is known. */
export const fitInto = ({ canvas, colours }: Pick<Shot, 'canvas' | 'colours'>): string => {
  const fit = fitFilter(canvas);
  if (!colours) return `${fit}:out_range=tv`;
  if (!areBright(colours)) return `${fit}:in_color_matrix=${colours}:${HD_COLOURS}`;
  return `${scaleFromBright(fit, colours)},scale=${HD_COLOURS}`;
};

/** The tables work on red, green and blue; the way back must be told, or the hues shift. */
const gradeFilters = ({ color, lutFile }: NonNullable<Shot['grade']>): string[] => [
  `lut1d=file=${filterPath(lutFile)}:interp=linear`,
  colorSaturationFilter(color),
  `scale=${HD_COLOURS}`,
];

type Played = Pick<Shot, 'fps' | 'speed' | 'entry' | 'sourceSeconds' | 'rate'>;

/**
 * Seconds. A picture of 60000/1001 a second and a frame of 25 that don't begin together are 17 times as
 * far apart at least.
 */
const SAME_MOMENT = 1e-6;

/**
 * How many seconds late a picture may come and still stand at a frame's beginning. Where both clocks
 * go together, each of a camera's pictures belongs to one moment of the film, however unsteady its
 * times; elsewhere one that is late would be seen before an editor shows it.
 */
const latenessOf = ({ fps, speed, rate }: Played): number => {
  const pictures = ((rate || fps) * speed) / fps;
  const isWhole = (count: number) => Math.abs(count - Math.round(count)) < 0.001 * count;
  const isSteady = isWhole(pictures) || isWhole(1 / pictures);
  return isSteady ? 0.49 / Math.max(1, pictures) / fps : SAME_MOMENT;
};

/**
 * Editors and players show what stands at a frame's beginning, and FFmpeg the picture nearest to it,
 * also one that comes later: all come half a frame later here. FFmpeg moves a source's times by whole
 * ticks of its clock, which are long in phones: they go back first, and then on to a fine one.
 */
export const playFilters = (shot: Played): string[] => {
  const { fps, speed, entry: { from, lead } = { from: 0, lead: 0 }, sourceSeconds } = shot;
  const later = 0.5 / fps - latenessOf(shot);
  const frames = Math.max(1, Math.ceil((sourceSeconds * fps) / speed - 0.001));
  return [
    `setpts=PTS+round(${from.toFixed(9)}/TB)`,
    'settb=1/1000000000',
    `setpts=(PTS-${(from + lead).toFixed(9)}/TB)/${speed}+${later.toFixed(9)}/TB`,
    `fps=${fps}:start_time=0`,
    // Counted in the film: of a camera that left out pictures, the shot may lie before the next one.
    `trim=end_frame=${frames}`,
  ];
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
