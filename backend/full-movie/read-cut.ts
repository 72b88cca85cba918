import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { MulticamCutList, MulticamSyncMap } from '../../common/films/multicam-cut.ts';
import { isRecord } from '../../common/record.ts';

const LONGEST = 7 * 24 * 3600;

const isTime = (value: unknown): boolean =>
  value === undefined || (Number.isFinite(value) && Math.abs(value as number) <= LONGEST);

const isLength = (value: unknown): boolean => isTime(value) && Number(value) > 0;

const areTimes = (values: unknown): boolean =>
  values === undefined || (isRecord(values) && Object.values(values).every(isTime));

const isSegment = (value: unknown): boolean =>
  isRecord(value) &&
  isLength(value.dur) &&
  isTime(value.recIn) &&
  (value.black === true ||
    (typeof value.src === 'string' && typeof value.in === 'number' && isTime(value.in)));

const isFps = (value: unknown): boolean =>
  value === undefined || (isLength(value) && Number(value) <= 240);

export interface MulticamCut {
  edl: MulticamCutList;
  sync: MulticamSyncMap;
}

/**
 * A ceremony may have twice as many frames as the whole film that it is a chapter of. That shows, and its
 * timelines name, every second one only: each source runs whole frames of the film beside the cut, or
 * what stands there would lie between.
 */
const besideFilm = (edl: MulticamCutList, { durations = {} }: MulticamSyncMap): MulticamCutList => {
  const frame = 1 / FILM_FPS;
  let at = 0;
  return edl.map((segment) => {
    const ahead = segment.in - at;
    at += segment.dur;
    const start = segment.in + Math.round(ahead / frame) * frame - ahead;
    const latest = (durations[segment.src] ?? Number.POSITIVE_INFINITY) - segment.dur;
    if (start < 0) return { ...segment, in: start + frame };
    return { ...segment, in: start > latest && start >= frame ? start - frame : start };
  });
};

/** What was downloaded becomes part of commands: a text in place of a number could add to them. */
export const readCut = ({ edl, sync }: { edl: unknown; sync: unknown }): MulticamCut => {
  const isCut =
    Array.isArray(edl) &&
    edl.every(isSegment) &&
    isRecord(sync) &&
    isFps(sync.fps) &&
    isTime(sync.t0) &&
    isTime(sync.lipAdvanceMs) &&
    areTimes(sync.offsets) &&
    areTimes(sync.durations);
  if (!isCut) throw new Error('The cut list of this ceremony cannot be read.');
  return { edl: besideFilm(edl, sync), sync };
};
