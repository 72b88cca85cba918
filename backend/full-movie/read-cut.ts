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
  return { edl, sync };
};
