import type { ScanUnit } from '../../../common/films/footage-scan.ts';
import { LONG_CLIP_SECONDS, MOMENT_SECONDS, momentStepSeconds } from './moment-policy.ts';

/** What a footage scan looks at, unit by unit, and how the units are shared out over its batches. */

export interface ScanCandidate {
  id: number;
  max_moments: number;
}

export const MAX_SCAN_BATCHES = 5;

/**
 * Each unit's source. Units without a path are told apart by name only, and cameras repeat their
 * names, so there a unit at 0 begins another source.
 */
const sourceKeys = (units: ScanUnit[]): string[] => {
  const begun = new Map<string, number>();
  return units.map(({ path, name, start }) => {
    if (path) return path;
    if (start === 0) begun.set(name, (begun.get(name) ?? 0) + 1);
    return `${begun.get(name) ?? 0}:${name}`;
  });
};

const gridMoments = (unit: ScanUnit, length: number): number => {
  const step = momentStepSeconds(length);
  const first = Math.ceil(unit.start / step) * step;
  const last = unit.end + 0.000001 - MOMENT_SECONDS;
  return Math.max(0, Math.floor((last - first) / step) + 1);
};

/** How many moments the scan may find in each unit. */
export const scanCandidates = (units: ScanUnit[]): ScanCandidate[] => {
  const keys = sourceKeys(units);
  const lengths = new Map<string, number>();
  units.forEach(({ end }, index) => {
    const key = keys[index] as string;
    lengths.set(key, Math.max(lengths.get(key) ?? 0, end));
  });
  return units.map((unit, index) => {
    const length = lengths.get(keys[index] as string) ?? 0;
    const short = length >= MOMENT_SECONDS ? 1 : 0;
    const moments = length >= LONG_CLIP_SECONDS ? gridMoments(unit, length) : short;
    return { id: unit.id, max_moments: Math.min(2, moments) };
  });
};

type BatchUnit = Pick<ScanUnit, 'id'> & Partial<ScanUnit>;

const groupByFile = <Unit extends BatchUnit>(units: Unit[]): Unit[][] => {
  const groups = new Map<string | number, Unit[]>();
  for (const unit of units) {
    const key = unit.name || unit.path || unit.id;
    const group = groups.get(key);
    if (group) group.push(unit);
    else groups.set(key, [unit]);
  }
  return [...groups.values()];
};

/** Batches of about the same size in which a file's units stay together. */
export const splitScanBatches = <Unit extends BatchUnit>(
  units: Unit[],
  most = MAX_SCAN_BATCHES,
): Unit[][] => {
  const groups = groupByFile(units);
  const count = Math.min(Math.max(1, Math.floor(most)), groups.length);
  const batches: Unit[][] = [];
  let left = units.length;
  for (let open = count; open > 0; open--) {
    const target = left / open;
    const batch: Unit[] = [];
    while (groups.length > open - 1) {
      const next = groups[0] as Unit[];
      const without = Math.abs(batch.length - target);
      if (open > 1 && batch.length > 0 && without <= Math.abs(batch.length + next.length - target))
        break;
      batch.push(...next);
      groups.shift();
    }
    left -= batch.length;
    batches.push(batch);
  }
  return batches;
};
