import { hasColor, normalizeColor } from '../../common/picture/color-grade.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { type PlannedCut, speedOf } from './cut-plan.ts';
import type { SourceVersion } from './sources.ts';
import { veloranTimelineHash } from './timeline-cache.ts';

/** Grows whenever the same cut would come out differently, also by another encoder. */
export const RENDERER_VERSION = 5;

/** What a rendered cut is kept under: it changes with everything that changes a pixel. */
export const cutKey = (
  { width, height }: Canvas,
  { path, size, mtimeMs }: SourceVersion,
  { start, dur, speed, sourceDur, rotation, color, black }: PlannedCut,
): string =>
  veloranTimelineHash({
    rendererVersion: RENDERER_VERSION,
    canvas: { width, height },
    file: path,
    source: { size, mtimeMs },
    start,
    dur,
    speed: speedOf(speed),
    sourceDur: sourceDur && sourceDur > 0 ? sourceDur : null,
    rotation: rotation ?? null,
    ...(hasColor(color) && { color: normalizeColor(color) }),
    ...(black.length > 0 && { black }),
  });

export const blackKey = ({ width, height }: Canvas, frames: number): string =>
  veloranTimelineHash({
    rendererVersion: RENDERER_VERSION,
    canvas: { width, height },
    black: frames,
  });
