import type { DraftBuildCut, DraftBuildRequest } from '../../common/bridge/renders.ts';
import type { BuiltDocumentary } from '../../common/films/documentary.ts';
import { hasColor, normalizeColor } from '../../common/picture/color-grade.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { MIX_VERSION } from '../documentary/documentary-join-plan.ts';
import { areBright } from '../tools/bright-colours.ts';
import { speedOf } from './cut-plan.ts';
import { readVersion, type Source } from './sources.ts';
import { veloranTimelineHash } from './timeline-cache.ts';

/** What a draft's film and its parts are kept under: it changes with all that is seen or heard. */

/** Grows whenever the same cut would come out differently, also by another encoder. */
const RENDERER_VERSION = 7;

export const cutKey = (
  { width, height }: Canvas,
  { path, size, mtimeMs, colours, isInterlaced }: Source,
  { start, dur, speed, sourceDur, rotation, color }: DraftBuildCut,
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
    // Earlier cuts of such sources are grey, or have teeth.
    ...(areBright(colours) && { colours }),
    ...(isInterlaced && { isInterlaced }),
  });

export const sectionKey = (sectionId: string, cutKeys: string[]): string =>
  veloranTimelineHash({ sectionId, cuts: cutKeys });

interface KeyedFilm {
  canvas: Canvas;
  cutKeys: string[];
  soundUnavailable: boolean;
  /** Their drive may be back the next time. */
  missingSounds: number;
  documentary: BuiltDocumentary | null;
}

export const filmKey = async (
  { requestKey, songPath, songEnding = null, liveAudio = [] }: DraftBuildRequest,
  film: KeyedFilm,
): Promise<string> => {
  const { canvas, cutKeys, soundUnavailable, missingSounds, documentary } = film;
  const { width, height } = canvas;
  const music = documentary?.plan?.music;
  return veloranTimelineHash({
    rendererVersion: RENDERER_VERSION,
    canvas: { width, height },
    requestKey,
    cutKeys,
    songPath,
    songEnding,
    liveAudio,
    ...(liveAudio.length > 0 && {
      live: await Promise.all(liveAudio.map(({ path }) => readVersion(path).catch(() => null))),
    }),
    // The name of its file already tells all that is in it.
    ...(documentary && {
      documentary: [MIX_VERSION, documentary.path, music ? await readVersion(music) : null],
    }),
    ...(soundUnavailable && { soundUnavailable }),
    ...(missingSounds > 0 && { missingSounds }),
  });
};
