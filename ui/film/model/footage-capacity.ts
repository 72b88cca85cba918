/*
 * Works out, section by section, how many moments the tagged footage offers and how many are
 * missing for the shots of the song. footageCapacityBySection brings together three maps keyed by
 * normalized section id: shots from the contract, ready moments, and moments proven by a rendered
 * round. Ready moments come from the quality review when there is one, otherwise from counting
 * clips by length less the known duplicates.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import type {
  FootageCheckRecord,
  GroupedMoment,
  RoundEvidence,
} from '../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import {
  LONG_CLIP_SECONDS,
  LONG_SOURCE_SECONDS,
  MOMENT_SECONDS,
  momentStepSeconds,
} from './moment-policy.ts';
import { isQualityReviewValid, sectionPotential } from './quality-review.ts';
import { provenMomentsBySection } from './round-evidence.ts';
import type { DuplicateMap } from './scan-records.ts';
import { contentSectionId, slotSection } from './song-contract.ts';

/** Whether the footage of each section can fill the shots that the song gives it. */

export interface SectionCapacity {
  id: string;
  label: string;
  /** Shots. */
  needed: number;
  /** Moments the footage offers. */
  ready: number;
  /**
   * Not simply needed less ready: the counting rule may ask for more, and proven moments cap it.
   */
  missing: number;
  /** Moments the last rendered round used. */
  proven: number;
}

export type FootageShortage = Omit<SectionCapacity, 'proven'>;

/** What is known of the footage besides its tags and lengths. */
export interface FootageFacts {
  /** By the footage scan. */
  found?: Partial<DuplicateMap> | null;
  evidence?: RoundEvidence[];
  allowance?: FootageCheckRecord | null;
}

/** Moments that a section of n shots needs while nobody has looked at the footage. */
export const requiredClipCount = (shots: number): number =>
  shots <= 0 ? 0 : Math.floor((3 * (shots - 1)) / 2) + 1;

export const clipMomentCount = ({ duration = 0 }: Pick<FootageFile, 'duration'>): number => {
  // Written so that NaN is refused along with zero and negative lengths.
  if (!(duration > 0)) return 0;
  if (duration < LONG_CLIP_SECONDS) return 1;
  // Moments start one step apart, and the last must still fit before the clip ends.
  return Math.floor((duration - MOMENT_SECONDS) / momentStepSeconds(duration)) + 1;
};

const add = (counts: Map<string, number>, id: string, more: number): void => {
  counts.set(id, (counts.get(id) ?? 0) + more);
};

export const slotsBySection = (contract: SongContract): Map<string, number> => {
  const counted = new Map<string, number>();
  for (const slot of contract.slots) add(counted, slotSection(slot), 1);
  // A stored count wins; 0 or none falls back to the counted slots. Sections that content_sections
  // does not list are dropped.
  return new Map(
    contract.content_sections.map((section) => {
      const id = contentSectionId(section);
      return [id, section.slot_count || counted.get(id) || 0];
    }),
  );
};

/** Of the moments that show the same, all but one in each section. */
const duplicateMoments = (
  files: FootageFile[],
  momentGroups: GroupedMoment[][],
): Map<string, number> => {
  const sectionOf = new Map(
    files.flatMap(({ name, tag }) => (tag ? [[name, normalizeSectionId(tag)] as const] : [])),
  );
  const surplus = new Map<string, number>();
  for (const group of momentGroups) {
    const members = group.flatMap(({ file }) => sectionOf.get(file) ?? []);
    // Three members in party and one in ceremony give a surplus of 2 and 0.
    for (const id of new Set(members))
      add(surplus, id, members.filter((member) => member === id).length - 1);
  }
  return surplus;
};

/** What the clips offer by their number and length alone. */
const countedMoments = (
  files: FootageFile[],
  { file_groups = [], moment_groups = [] }: Partial<DuplicateMap>,
): Map<string, number> => {
  const groupOf = new Map(
    file_groups.flatMap((names, index) => names.map((name) => [name, index] as const)),
  );
  const totals = new Map<string, number>();
  const counted = new Set<string>();
  for (const file of files) {
    if (!file.tag) continue;
    const id = normalizeSectionId(file.tag);
    const group = groupOf.get(file.name);
    if (group === undefined) {
      add(totals, id, clipMomentCount(file));
      continue;
    }
    // A group of equal clips is worth one moment in each section it is tagged to, whatever their
    // number.
    const pair = `${group}:${id}`;
    if (!counted.has(pair)) add(totals, id, 1);
    counted.add(pair);
  }
  // Groups can name more moments than were counted, so the total stops at 0.
  for (const [id, surplus] of duplicateMoments(files, moment_groups))
    totals.set(id, Math.max(0, (totals.get(id) ?? 0) - surplus));
  return totals;
};

/**
 * A review that is not valid for these files gives an empty map, so each section has 0 ready;
 * there is no return to counting.
 */
const readyMoments = (files: FootageFile[], found: Partial<DuplicateMap>): Map<string, number> => {
  const review = found.quality_review;
  if (!review) return countedMoments(files, found);
  return isQualityReviewValid(review, files) ? sectionPotential(files, review) : new Map();
};

export const footageCapacityBySection = (
  contract: SongContract,
  files: FootageFile[],
  sections: Section[],
  { found, evidence = [] }: FootageFacts = {},
): SectionCapacity[] => {
  const slots = slotsBySection(contract);
  const moments = readyMoments(files, found ?? {});
  const provenMoments = provenMomentsBySection(files, evidence);
  const withLongSource = new Set(
    files
      .filter(({ tag, duration = 0 }) => tag && duration >= LONG_SOURCE_SECONDS)
      .map(({ tag }) => normalizeSectionId(tag)),
  );
  return sections.map((section) => {
    const id = normalizeSectionId(section.id);
    const needed = slots.get(id) ?? 0;
    const ready = moments.get(id) ?? 0;
    const proven = provenMoments.get(id) ?? 0;
    // A review or a long source in the section makes the bare number of shots enough; otherwise
    // the counting rule adds a reserve, such as 14 moments for 10 shots.
    const threshold =
      found?.quality_review || withLongSource.has(id) ? needed : requiredClipCount(needed);
    // With 10 shots, 3 ready and 3 proven, 14 - 3 = 11 is capped at 10 - 3 = 7. Without proven
    // moments there is no cap.
    const most = proven > 0 ? needed - proven : Number.POSITIVE_INFINITY;
    const missing = Math.max(0, Math.min(threshold - ready, most));
    return { id, label: section.label || section.name || id, needed, ready, missing, proven };
  });
};
