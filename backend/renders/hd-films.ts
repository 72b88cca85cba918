/*
 * Makes a film again at full quality from the original clips and songs, and answers with its path,
 * size and timeline file. A request passes through a strict order: the plan is read, its inputs
 * are found, a target is chosen and checked against the sources, and only then is anything encoded
 * or written. The encoder works on a path that `publishFilm` hands it, not on the target itself.
 * Errors on the way become an answer instead of a rejection, and runs for one resolved path are
 * shared through `renders`.
 */
import { dirname, resolve } from 'node:path';
import type {
  HdRenderFailure,
  HdRenderRequest,
  HdRenderResult,
} from '../../common/bridge/renders.ts';
import { errorMessage } from '../../common/coded-error.ts';
import type { RenderPlan } from '../../common/films/render-plan.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { assertNoSource } from '../deliveries/film-target.ts';
import { availableDelivery, deliveryBase } from '../deliveries/free-names.ts';
import { hdFolder, noteHdFilm } from '../deliveries/hd-paths.ts';
import { publishFilm } from '../deliveries/publish-film.ts';
import { clearKilledWork } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { createSourceLook } from '../media/source-look.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { writeFilmTimeline } from './film-timeline.ts';
import { forOriginals } from './original-pictures.ts';
import { findInputs, PlanRefused, readRenderPlan } from './render-plan.ts';
import { runOnOriginals } from './run-on-originals.ts';
import { usableCachedMovie } from './timeline-cache.ts';

/**
 * `+faststart` moves the index to the front, so that playback can begin before the whole file has
 * been read. `-f mp4` names the container outright, so it does not depend on how the output path
 * ends.
 */
const QUALITY = [
  ...['-c:v', 'libx264', '-preset', 'medium', '-crf', '19'],
  // What cameras for professionals write, no player of a couple shows.
  ...['-pix_fmt', 'yuv420p'],
  ...['-c:a', 'aac', '-b:a', '192k', '-shortest', '-movflags', '+faststart', '-f', 'mp4'],
];

/** A plan may need hours of footage decoded before its first frame. */
const STALL_MS = 30 * 60_000;

const encode = async (
  plan: RenderPlan,
  inputs: MediaInput[],
  film: string,
  onProgress: (fraction: number) => void,
): Promise<number> => {
  // A plan that names no sound of its own takes that of the first input.
  const { map_v = '[final]:v', map_a = '0:a' } = plan;
  const graph = await forOriginals(plan.filter_complex, inputs);
  const maps = ['-map', map_v, '-map', map_a];
  const output = ['-filter_complex', graph, ...maps, ...QUALITY, film];
  const { output_sec: seconds } = plan;
  await runOnOriginals({ inputs, output, seconds, onProgress, stallMs: STALL_MS });
  // An encoder can end without an error and still leave nothing playable, so the result is looked
  // at before its size is reported.
  if (!usableCachedMovie(film)) throw new Error('No output was produced');
  return sizeOf(film);
};

/** A cloud film once more, at full quality, from the clips and songs on this computer. */
const renderHdFilm = async (
  app: Application,
  request: HdRenderRequest,
  onProgress: (fraction: number) => void,
): Promise<HdRenderResult> => {
  const plan = readRenderPlan(request.spec);
  const { folders } = app;
  const inputs = await findInputs(plan, request, createSourceLook(app));
  const name = { label: 'Highlights', paths: Object.values(request.clipMap ?? {}) };
  const target = request.outPath
    ? resolve(request.outPath)
    : availableDelivery(hdFolder(folders), await deliveryBase(name), 'mp4');
  // This has to come before the folder is cleared and the film is written: a target that is also
  // an input would be overwritten while it is read. Inputs without a `file` add nothing to the
  // list.
  await assertNoSource(
    target,
    inputs.flatMap((input) => ('file' in input ? input.file : [])),
  );
  await clearKilledWork(dirname(target));
  const { path: film, made: bytes } = await publishFilm(folders, target, (work) =>
    encode(plan, inputs, work, onProgress),
  );
  await noteHdFilm(folders, film, Object.values(request.clipMap ?? {}));
  const xmlPath = await writeFilmTimeline(film, request);
  return { ok: true, outPath: film, bytes, xmlPath };
};

const TOLD_ERRORS = 300;

const failureOf = (error: unknown): HdRenderFailure => {
  if (error instanceof PlanRefused) return error.answer;
  // FFmpeg gives its reason last, so the end of its log is kept and not the beginning.
  const told =
    error instanceof MediaToolError
      ? `ffmpeg ${error.code}: ${error.errors.slice(-TOLD_ERRORS)}`
      : errorMessage(error);
  return { ok: false, code: 'render_failed', error: told };
};

/** By the films' paths: a page that is loaded anew asks again for the one that is being made. */
const renders = createSingleFlight<HdRenderResult, [fraction: number]>();

/**
 * The key is resolved just as `renderHdFilm` resolves its target, so two spellings of one path
 * meet in one run. Progress stops at 99 because publishing and the timeline still follow the
 * encoding: a fraction of 0.996 rounds to 100 and is told as 99.
 */
export const hdFilmChannels: Feature = (app) => ({
  'render-from-spec': ({ page }, request) =>
    renders.run(
      request.outPath ? resolve(request.outPath) : null,
      (report) => renderHdFilm(app, request, report).catch(failureOf),
      (fraction) =>
        push(page, 'render-progress', { pct: Math.min(99, Math.round(fraction * 100)) }),
    ),
});
