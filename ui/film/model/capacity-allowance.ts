/*
 * Keeps the count of missing shots steady after it was first recorded. A record stores, for each
 * section that was short, the number missing and the files it had then. Later counts start from
 * that number: a usable file that is new to the section lowers it by one, a file that is gone
 * raises it by one. The record holds as long as its key matches the contract and the sections;
 * after that the fresh count stands.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import type { FootageCheckRecord, QualityReview } from '../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import { fileKey } from './file-tags.ts';
import {
  type FootageFacts,
  type FootageShortage,
  footageCapacityBySection,
  type SectionCapacity,
  slotsBySection,
} from './footage-capacity.ts';
import {
  isQualityReviewValid,
  remapDuplicateNameUnits,
  sectionPotential,
} from './quality-review.ts';

/** What was missing when the user first saw it: from then on it is counted clip by clip. */

type MaybeReview = QualityReview | null | undefined;

/** Changes whenever a section gets other bounds or another number of shots. */
export const footageCheckKey = (contract: SongContract, sections: Section[]): string => {
  const slots = slotsBySection(contract);
  return JSON.stringify(
    sections.map((section) => {
      const id = normalizeSectionId(section.id);
      return [id, section.start ?? null, section.end ?? null, slots.get(id) ?? 0];
    }),
  );
};

export const isFootageCheckCurrent = (
  record: FootageCheckRecord | null | undefined,
  contract: SongContract,
  sections: Section[],
): record is FootageCheckRecord =>
  record?.version === 1 && record.key === footageCheckKey(contract, sections);

const filesOfSection = (files: FootageFile[], id: string): Map<string, FootageFile> =>
  new Map(
    files
      .filter(({ tag }) => tag && normalizeSectionId(tag) === id)
      .map((file) => [fileKey(file), file]),
  );

/**
 * Sections that lacked nothing get no entry, and their rows are later left alone. The paths take
 * in unusable files too, so a file that was there at the time is never counted as added.
 */
export const footageCheckRecord = (
  contract: SongContract,
  files: FootageFile[],
  sections: Section[],
  shortages: FootageShortage[],
): FootageCheckRecord => ({
  version: 1,
  key: footageCheckKey(contract, sections),
  sections: Object.fromEntries(
    shortages.map(({ id, missing }) => [
      id,
      { missing, paths: [...filesOfSection(files, id).keys()] },
    ]),
  ),
});

const isUsable = (file: FootageFile, section: string, review: MaybeReview): boolean => {
  if (!file.duration || file.duration <= 0) return false;
  if (!review) return true;
  if (!isQualityReviewValid(review, [file])) return false;
  // The file is weighed by itself, with the groups of the review emptied, and has to offer this
  // section something.
  const potential = sectionPotential([file], { ...review, groups: [] });
  return (potential.get(section) ?? 0) > 0;
};

/** Moves the first count by the files that came and went since. */
export const applyCapacityAllowance = <Row extends FootageShortage>(
  rows: Row[],
  allowance: FootageCheckRecord | null | undefined,
  contract: SongContract,
  files: FootageFile[],
  sections: Section[],
  review?: MaybeReview,
): Row[] => {
  if (!isFootageCheckCurrent(allowance, contract, sections)) return rows;
  const named = remapDuplicateNameUnits(review, files);
  return rows.map((row) => {
    const recorded = allowance.sections?.[row.id];
    // Written as a negation so that NaN and a missing number are turned away along with negative
    // ones.
    if (!recorded || !(recorded.missing >= 0) || !Array.isArray(recorded.paths)) return row;
    const present = filesOfSection(files, row.id);
    const known = new Set(recorded.paths);
    const added = [...present].filter(
      ([key, file]) => !known.has(key) && isUsable(file, row.id, named),
    ).length;
    // A file that moved to another section counts as gone here, and as added there if it is
    // usable.
    const removed = [...known].filter((key) => !present.has(key)).length;
    // Three missing, two added and one removed leaves 3 - 2 + 1 = 2. More files than were needed
    // leave 0.
    const missing = Math.max(0, recorded.missing - added + removed);
    // The number ready can rise but not fall: with 10 needed and 2 missing it becomes at least 8.
    return { ...row, missing, ready: Math.max(row.ready, row.needed - missing) };
  });
};

export const allowedCapacity = (
  contract: SongContract,
  files: FootageFile[],
  sections: Section[],
  facts?: FootageFacts,
): SectionCapacity[] => {
  const rows = footageCapacityBySection(contract, files, sections, facts);
  const { found, allowance } = facts ?? {};
  return applyCapacityAllowance(rows, allowance, contract, files, sections, found?.quality_review);
};

/**
 * The proven count is taken off, as a shortage does not carry it.
 */
export const shortagesOf = (rows: SectionCapacity[]): FootageShortage[] =>
  rows.filter(({ missing }) => missing > 0).map(({ proven: _proven, ...row }) => row);

export const missingFootageSections = (
  ...known: Parameters<typeof allowedCapacity>
): FootageShortage[] => shortagesOf(allowedCapacity(...known));
