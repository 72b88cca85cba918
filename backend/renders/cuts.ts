import { writeFile } from 'node:fs/promises';
import type { DraftBuildCut } from '../../common/bridge/renders.ts';
import {
  type ColorGrade,
  colorCube,
  hasColor,
  normalizeColor,
} from '../../common/picture/color-grade.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { withWorkFile, workPath } from '../files/publish.ts';
import { enterClip } from '../tools/clip-entry.ts';
import { FILM_FPS, framesOf, speedOf, usedSource } from './cut-plan.ts';
import { renderShot, X264 } from './render-shot.ts';
import { type Shot, shotFilters } from './shot-filters.ts';
import { assertUnchanged, type Source } from './sources.ts';

const ENCODER = [...X264, '-preset', 'veryfast', '-crf', '18'];

interface CutRun {
  canvas: Canvas;
  target: string;
  signal?: AbortSignal;
  onProgress?: (fraction: number) => void;
}

export const renderCut = async (
  cut: DraftBuildCut,
  source: Source,
  { canvas, ...run }: CutRun,
): Promise<void> => {
  const { start, dur: duration, speed, sourceDur: sourceDuration, rotation } = cut;
  const isTurned = rotation !== null && rotation !== undefined;
  const { options, lead } = enterClip(source.path, Math.max(0, start));
  const shot: Shot = {
    canvas,
    lead,
    fps: FILM_FPS,
    speed: speedOf(speed),
    sourceSeconds: usedSource({ duration, speed, sourceDuration }),
    // Told not to turn it, FFmpeg would leave the film itself marked as turned.
    rotation: isTurned ? rotation - source.turned : 0,
    matrix: source.matrix,
  };
  const render = (filters: string) =>
    renderShot({
      input: { options, file: source.path },
      ...{ filters, frames: framesOf(duration), fps: FILM_FPS },
      ...{ encoder: ENCODER, ...run },
    });
  const renderGraded = (color: ColorGrade) =>
    withWorkFile(workPath(`${run.target}.cube`), async (lutFile) => {
      await writeFile(lutFile, colorCube(color));
      await render(shotFilters({ ...shot, grade: { color, lutFile } }));
    });

  const isGraded = hasColor(cut.color);
  const rendering = isGraded ? renderGraded(normalizeColor(cut.color)) : render(shotFilters(shot));
  // To FFmpeg a drive that went away can look like the end of the clip.
  await rendering.finally(() => assertUnchanged(source));
};
