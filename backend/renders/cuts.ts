/*
 * Cuts and stretches of a source are rendered to files here. A cut's seconds are first turned into
 * whole frames, a start that fits the source and a limit on the source used; the result then goes
 * the same way as any stretch. Filters are built from it and handed to the encoder, with a lookup
 * table written beforehand if there is a colour grade.
 */
import { writeFile } from 'node:fs/promises';
import type { DraftBuildCut } from '../../common/bridge/renders.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { shotStart } from '../../common/films/shot-start.ts';
import {
  type ColorGrade,
  colorCube,
  hasColor,
  normalizeColor,
} from '../../common/picture/color-grade.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { withWorkFile, workPath } from '../files/publish.ts';
import { withinSource } from '../timelines/sources/within-source.ts';
import { enterShot } from '../tools/clip-entry.ts';
import { framesOf, speedOf, usedSource } from './cut-plan.ts';
import { renderShot, X264 } from './render-shot.ts';
import { type Shot, shotFilters } from './shot-filters.ts';
import type { Source } from './sources.ts';

/**
 * These options are not part of cutKey, so changing them calls for a higher RENDERER_VERSION.
 */
const ENCODER = [...X264, '-preset', 'veryfast', '-crf', '18'];

/** A stretch of a source as a film shows it. */
export interface Stretch {
  /** Second of the source. */
  start: number;
  /** Of the film. */
  frames: number;
  /**
   * Seconds of source per second of film; below 1 is slow motion.
   */
  speed: number;
  /** How much of the source it may use. */
  sourceSeconds: number;
  /** Degrees set by hand, which count before the source's own. */
  rotation?: number | null;
  color?: ColorGrade;
}

interface StretchRun {
  canvas: Canvas;
  target: string;
  fps?: number;
  threads?: number;
  signal?: AbortSignal;
  onProgress?: (fraction: number) => void;
}

export const renderStretch = async (
  { start, frames, speed, sourceSeconds, rotation, color }: Stretch,
  source: Source,
  { canvas, fps = FILM_FPS, ...run }: StretchRun,
): Promise<void> => {
  // Zero is a rotation set by hand as well: for a source turned by 90 it gives -90, not "leave
  // it".
  const isTurned = rotation !== null && rotation !== undefined;
  const { options, ...entry } = enterShot(source.path, start);
  const shot: Shot = {
    ...{ canvas, fps, speed, entry, sourceSeconds, rate: source.rate },
    // Told not to turn it, FFmpeg would leave the film itself marked as turned.
    rotation: isTurned ? rotation - source.turned : 0,
    colours: source.colours,
  };
  const render = (filters: string) =>
    renderShot({
      input: { options, source },
      ...{ filters, frames, fps, encoder: ENCODER, ...run },
    });
  const renderGraded = (grade: ColorGrade) =>
    withWorkFile(workPath(`${run.target}.cube`), async (lutFile) => {
      await writeFile(lutFile, colorCube(grade));
      // Awaited inside the callback, because the filters read the table for as long as the shot
      // renders.
      await render(shotFilters({ ...shot, grade: { color: grade, lutFile } }));
    });

  await (hasColor(color) ? renderGraded(normalizeColor(color)) : render(shotFilters(shot)));
};

export const renderCut = (
  { start, dur: duration, speed: given, sourceDur, rotation, color }: DraftBuildCut,
  source: Source,
  run: Omit<StretchRun, 'fps'>,
): Promise<void> => {
  const speed = speedOf(given);
  const frames = framesOf(duration);
  // The end comes from the rounded frames and not from the duration, so it matches what is really
  // rendered.
  const place = { tlStart: 0, tlEnd: frames / FILM_FPS, srcIn: shotStart(start, speed), speed };
  // A cut of 3 seconds at speed 2 may use 6 seconds of source, or 4 if sourceDur is 4; at speed
  // 0.5 it may use 2.
  const stretch = {
    ...{ start: withinSource(place, source, FILM_FPS).srcIn, rotation, color, frames, speed },
    sourceSeconds: usedSource({ duration, speed, sourceDuration: sourceDur }),
  };
  return renderStretch(stretch, source, run);
};
