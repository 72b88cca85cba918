import type { GroupedMoment, ScanUnit } from '../../../common/films/footage-scan.ts';
import { createJoinedSets } from '../../shared/joined-sets.ts';
import { MOMENT_GROUP_STEP_SECONDS } from './moment-policy.ts';

/** Which clips and ranges of clips show the same moment. */

export interface DuplicateGroups {
  /** Names of short clips. */
  file_groups: string[][];
  /** Groups in which at least one member is a range of a long clip. */
  moment_groups: GroupedMoment[][];
}

/** Joins the groups that the batches of one scan answered. */
export const mergeGroupPairs = (groupLists: number[][][]): number[][] => {
  const sets = createJoinedSets<number>();
  const grouped = new Set<number>();
  for (const group of groupLists.flat()) {
    const members = [...new Set(group)].filter((id) => Number.isInteger(id) && id > 0);
    if (members.length < 2) continue;
    sets.join(members);
    for (const id of members) grouped.add(id);
  }
  const merged = new Map<number, number[]>();
  for (const id of [...grouped].sort((a, b) => a - b)) {
    const root = sets.rootOf(id);
    const set = merged.get(root);
    if (set) set.push(id);
    else merged.set(root, [id]);
  }
  return [...merged.values()];
};

const momentOf = ({ name, isLong, ts }: ScanUnit): GroupedMoment => {
  if (!isLong) return { file: name };
  const step = MOMENT_GROUP_STEP_SECONDS;
  return { file: name, start: Math.max(0, Math.floor(ts / step) * step) };
};

/** Turns groups of units into groups of files and moments. */
export const groupsFromScanShots = (groups: number[][], plan: ScanUnit[]): DuplicateGroups => {
  const unitOf = new Map(plan.map((unit) => [unit.id, unit]));
  const fileGroups: Set<string>[] = [];
  const momentGroups: GroupedMoment[][] = [];
  for (const group of groups) {
    const units = [...new Set(group)].flatMap((id) => unitOf.get(id) ?? []);
    if (units.length < 2) continue;
    const named = units.filter(({ name }) => name?.trim());
    if (units.some(({ isLong }) => isLong)) {
      const moments = new Map(
        named.map(momentOf).map((moment) => [JSON.stringify([moment.file, moment.start]), moment]),
      );
      if (moments.size > 1) momentGroups.push([...moments.values()]);
      continue;
    }
    const names = new Set(named.map(({ name }) => name));
    if (names.size < 2) continue;
    const earlier = fileGroups.find((known) => [...names].some((name) => known.has(name)));
    if (!earlier) fileGroups.push(names);
    else for (const name of names) earlier.add(name);
  }
  return { file_groups: fileGroups.map((names) => [...names].sort()), moment_groups: momentGroups };
};
