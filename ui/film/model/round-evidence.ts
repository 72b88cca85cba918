import type { FootageFile } from '../../../common/films/footage.ts';
import type { RoundEvidence } from '../../../common/films/footage-scan.ts';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';

/** Moments that the last rendered film really used: proof that a section's footage holds them. */

const renderIdOf = ({ moviePath, createdAt, round }: Partial<DraftRound>): string =>
  JSON.stringify([moviePath, createdAt || '', round || 0]);

const sourceLength = ({ sourceDur, dur, speed }: RoundPick): number =>
  sourceDur || Number(dur) * (speed || 1);

/** The moments of the newest rendered round; the earlier evidence while there is none. */
export const collectRoundEvidence = (
  rounds: Partial<DraftRound>[],
  files: FootageFile[],
  previous: RoundEvidence[],
): RoundEvidence[] => {
  const newest = rounds.findLast(({ moviePath, picks }) => moviePath && picks?.length);
  if (!newest) return previous;
  const renderId = renderIdOf(newest);
  if (previous.length > 0 && previous.every((record) => record.renderId === renderId))
    return previous;
  const byPath = new Map(files.map((file) => [file.path, file]));
  return (newest.picks ?? []).flatMap((pick) => {
    const { file: path, sectionId: section } = pick;
    const file = path ? byPath.get(path) : undefined;
    const start = Number(pick.start);
    const length = sourceLength(pick);
    if (!path || !file || !section || !(start >= 0) || !(length > 0)) return [];
    const { duration = 0, size = 0, lastModified = 0 } = file;
    return { renderId, path, section, start, end: start + length, duration, size, lastModified };
  });
};

const differs = (then: number, now: number | undefined, tolerance = 0): boolean =>
  then > 0 && !!now && now > 0 && Math.abs(then - now) > tolerance;

const stillHolds = (record: RoundEvidence, file: FootageFile | undefined): boolean =>
  !!file?.tag &&
  normalizeSectionId(file.tag) === normalizeSectionId(record.section) &&
  record.end > record.start &&
  !differs(record.duration, file.duration, 0.01) &&
  !differs(record.size, file.size) &&
  !differs(record.lastModified, file.lastModified);

/** How many moments that do not overlap each section has proven. */
export const provenMomentsBySection = (
  files: FootageFile[],
  evidence: RoundEvidence[],
): Map<string, number> => {
  const byPath = new Map(files.map((file) => [file.path, file]));
  const inOrder = evidence
    .filter((record) => stillHolds(record, byPath.get(record.path)))
    .sort((a, b) => a.end - b.end || a.start - b.start);
  const proven = new Map<string, number>();
  const countedTo = new Map<string, number>();
  // Every file has one section, so the moments of a file are all of the same one.
  for (const { path, section, start, end } of inOrder) {
    if (start < (countedTo.get(path) ?? 0) - 0.001) continue;
    countedTo.set(path, end);
    const id = normalizeSectionId(section);
    proven.set(id, (proven.get(id) ?? 0) + 1);
  }
  return proven;
};
