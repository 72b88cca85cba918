/*
 * Turns the service's answer about each scanned unit into a review, checks it against the footage
 * and reads potentials and tags out of it. buildQualityReview makes the review; the readers first
 * pass it through remapDuplicateNameUnits, so that files of one name get their own units, and then
 * through isQualityReviewValid. Units are found by file through a cache tied to the identity of
 * the units list, which is why changes here copy the list instead of writing into it.
 */
import { codedError } from '../../../common/coded-error.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { QualityReview, ReviewUnit, ScanUnit } from '../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { createJoinedSets } from '../../shared/joined-sets.ts';
import { LONG_CLIP_SECONDS } from './moment-policy.ts';
import { scanCandidates } from './scan-plan.ts';

/** What the footage scan found out about every unit: its usable moments and where it belongs. */

/** One entry of the service's answer. */
export interface UnitQuality {
  /**
   * The id of the planned unit that this entry answers for.
   */
  shot: number;
  /**
   * A whole number from 0 to the max_moments of the unit's candidate; anything else rejects the
   * whole answer.
   */
  potential: number;
  section?: string;
  recommend?: boolean;
}

/**
 * A review with another version is invalid, so raising this makes every review built before it
 * unusable.
 */
export const QUALITY_REVIEW_VERSION = 1;

/** Every footage scan asks for the review. */
export const qualityReviewEnabled = (): boolean => true;

export const footageCheckIncomplete = () =>
  codedError('Footage check incomplete. Try again.', 'first_scan_required');

export const buildQualityReview = (
  quality: unknown,
  plan: ScanUnit[],
  groups: number[][] = [],
): QualityReview => {
  if (!Array.isArray(quality) || quality.length !== plan.length) throw footageCheckIncomplete();
  const allowed = new Map(scanCandidates(plan).map(({ id, max_moments }) => [id, max_moments]));
  const found = new Map<number, UnitQuality>();
  for (const entry of quality as (UnitQuality | null)[]) {
    const { shot = 0, potential = -1 } = entry ?? {};
    // A shot that is no candidate gets -1, which no potential passes: below 0 fails the first
    // comparison, 0 and more the second.
    const most = allowed.get(shot) ?? -1;
    if (!entry || found.has(shot) || !Number.isInteger(potential)) throw footageCheckIncomplete();
    if (potential < 0 || potential > most) throw footageCheckIncomplete();
    found.set(shot, entry);
  }
  return {
    version: QUALITY_REVIEW_VERSION,
    groups,
    units: plan.map((unit) => {
      // The cast rests on the checks above: as many entries as units, none twice and each for a
      // candidate. It holds as long as the candidates' ids are those of the plan.
      const { potential, section, recommend } = found.get(unit.id) as UnitQuality;
      return {
        id: unit.id,
        file: unit.path || unit.name,
        start: unit.start,
        end: unit.end,
        whole_file: !unit.isLong,
        potential,
        section: section || '',
        recommend: recommend === true,
      };
    }),
  };
};

/** Sound may go on after the picture, which is all that was looked at: the last unit ends with its file. */
export const upToFileEnds = (review: QualityReview, files: FootageFile[]): QualityReview => {
  // Keyed by the unit object itself, so the last unit in the list's order is the one extended.
  // With a unit that ends at 9.8 s in a file of 10 s, the end becomes 10; a shorter or unknown
  // duration cuts nothing off.
  const ends = new Map(
    files.map((file) => [qualityUnitsOfFile(review.units, file).at(-1), file.duration ?? 0]),
  );
  return {
    ...review,
    units: review.units.map((unit) => ({ ...unit, end: Math.max(unit.end, ends.get(unit) ?? 0) })),
  };
};

/** Names that two or more of the files have. */
const sharedNames = (files: FootageFile[]): Set<string> => {
  const seen = new Set<string>();
  const shared = new Set<string>();
  for (const { name } of files) (seen.has(name) ? shared : seen).add(name);
  return shared;
};

/**
 * Files of the same name are told apart by their length: their units then name the file's path.
 * A review in which that is not certain for every one of them stays as it is.
 */
export const remapDuplicateNameUnits = <Review extends QualityReview | null | undefined>(
  review: Review,
  files: FootageFile[] | null = null,
): Review => {
  if (!Array.isArray(review?.units) || !files) return review;
  const shared = sharedNames(files);
  // The filter makes a new array, so sorting by id leaves the order of the review's own units
  // alone.
  const ambiguous = review.units
    .filter((unit) => shared.has(unit?.file))
    .sort((a, b) => a.id - b.id);
  if (ambiguous.length === 0) return review;

  const runs: ReviewUnit[][] = [];
  for (const unit of ambiguous) {
    const run = runs.at(-1);
    // A start of 0 or another name opens a new run. Units of one name at 0–30, 30–60 and 0–20 make
    // two runs, 60 s and 20 s long, to be matched with two files of those lengths.
    if (run && run[0]?.file === unit.file && unit.start !== 0) run.push(unit);
    else runs.push([unit]);
  }
  const pathOf = new Map<ReviewUnit, string>();
  const taken = new Set<string>();
  for (const run of runs) {
    const length = Math.max(...run.map(({ end }) => end));
    const candidates = files.filter(
      ({ name, path, duration }) =>
        path && name === run[0]?.file && Math.abs((duration ?? 0) - length) <= 0.1,
    );
    const path = candidates[0]?.path;
    // No match, two matches or a file already taken by another run make the whole mapping
    // uncertain. Returning the review itself, not a copy, also keeps the cached lookup of its
    // units.
    if (candidates.length !== 1 || !path || taken.has(path)) return review;
    taken.add(path);
    for (const unit of run) pathOf.set(unit, path);
  }
  return {
    ...review,
    units: review.units.map((unit) => ({ ...unit, file: pathOf.get(unit) ?? unit.file })),
  };
};

/**
 * Held weakly, so an entry can go when its list of units is no longer used.
 */
const sortedByFile = new WeakMap<ReviewUnit[], Map<string, ReviewUnit[]>>();

/**
 * A review has thousands of units and is asked about hundreds of files: it is gone through once.
 * Whoever changes the units makes a new list of them.
 */
const unitsByFile = (units: ReviewUnit[]): Map<string, ReviewUnit[]> => {
  const known = sortedByFile.get(units);
  if (known) return known;
  const byFile = new Map<string, ReviewUnit[]>();
  for (const unit of units) {
    const own = byFile.get(unit.file);
    if (own) own.push(unit);
    else byFile.set(unit.file, [unit]);
  }
  sortedByFile.set(units, byFile);
  return byFile;
};

export const qualityUnitsOfFile = (
  units: ReviewUnit[],
  { path, name }: FootageFile,
): readonly ReviewUnit[] => {
  const byFile = unitsByFile(units);
  // The path wins over the name, since remapped units carry paths. A file without units gets an
  // empty list, never undefined.
  return (path && byFile.get(path)) || (byFile.get(name) ?? []);
};

/** The recommended range of a long clip that holds this second. */
export const recommendedUnitAt = (units: readonly ReviewUnit[], time: number): ReviewUnit | null =>
  units.find(
    ({ whole_file, recommend, potential, start, end }) =>
      !whole_file && recommend && potential > 0 && start <= time && time < end,
  ) ?? null;

/**
 * Refuses units of no length and potentials outside 0 to 2; null entries fail here as well.
 */
const isUnit = (unit: ReviewUnit | null | undefined): boolean =>
  !!unit &&
  Number.isInteger(unit.id) &&
  !!unit.file &&
  Number.isFinite(unit.start) &&
  Number.isFinite(unit.end) &&
  unit.start >= 0 &&
  unit.start < unit.end &&
  Number.isInteger(unit.potential) &&
  unit.potential >= 0 &&
  unit.potential <= 2;

/** The units follow each other from the file's first second to its last. */
const coversFile = (units: ReviewUnit[], file: FootageFile): boolean => {
  // Sorts a copy, because the list belongs to the cache and other callers read it in its own
  // order.
  const inOrder = qualityUnitsOfFile(units, file).toSorted((a, b) => a.start - b.start);
  let reached = 0;
  for (const { start, end } of inOrder) {
    // Gaps and overlaps of more than a millisecond both fail.
    if (Math.abs(start - reached) > 0.001) return false;
    reached = end;
  }
  // The last unit may end up to 0.1 s early: 11.95 s is enough for a file of 12 s. Where the
  // duration is unknown, having units that join up from 0 is enough.
  return inOrder.length > 0 && reached >= (file.duration || 0) - 0.1;
};

export const isQualityReviewValid = (
  review: QualityReview | null | undefined,
  files: FootageFile[] | null = null,
): review is QualityReview => {
  const { version, units, groups } = remapDuplicateNameUnits(review, files) ?? {};
  if (version !== QUALITY_REVIEW_VERSION || !Array.isArray(units) || !Array.isArray(groups))
    return false;
  // Duplicate ids shrink the set, which the size comparison below notices. Entries may still be
  // null at this point, hence the optional access.
  const ids = new Set(units.map((unit) => unit?.id));
  return (
    units.length > 0 &&
    units.every(isUnit) &&
    ids.size === units.length &&
    groups.every((group) => Array.isArray(group) && group.every((id) => ids.has(id))) &&
    (files ?? []).every((file) => coversFile(units, file))
  );
};

interface SectionUnits {
  all: Map<number, ReviewUnit>;
  /** The units of each clip that counts once. */
  shortClips: number[][];
}

const unitsBySection = (files: FootageFile[], units: ReviewUnit[]): Map<string, SectionUnits> => {
  const sections = new Map<string, SectionUnits>();
  for (const file of files) {
    if (!file.tag) continue;
    const id = normalizeSectionId(file.tag);
    const section: SectionUnits = sections.get(id) ?? { all: new Map(), shortClips: [] };
    sections.set(id, section);
    const own = qualityUnitsOfFile(units, file);
    for (const unit of own) section.all.set(unit.id, unit);
    // A missing duration counts as 0, and so as a short clip.
    if ((file.duration || 0) < LONG_CLIP_SECONDS) section.shortClips.push(own.map(({ id }) => id));
  }
  return sections;
};

/** Usable moments of each section: what shows the same moment counts once. */
export const sectionPotential = (
  files: FootageFile[],
  review: QualityReview | null | undefined,
): Map<string, number> => {
  // Mapped before the check because the units are used below. The check maps again, which changes
  // nothing once the units name paths that are nobody's shared name.
  const mapped = remapDuplicateNameUnits(review, files);
  if (!isQualityReviewValid(mapped, files)) throw footageCheckIncomplete();
  const potentials = new Map<string, number>();
  for (const [section, { all, shortClips }] of unitsBySection(files, mapped.units)) {
    const sets = createJoinedSets<number>();
    const joined = new Set<number>();
    // Groups are cut down to this section, so a moment shown in two sections counts once in each.
    // A group with one unit left is dropped, or it would cap a long clip's unit that repeats
    // nothing here.
    const sameMoments = mapped.groups
      .map((group) => group.filter((id) => all.has(id)))
      .filter((group) => group.length > 1);
    for (const group of [...sameMoments, ...shortClips]) {
      sets.join(group);
      for (const id of group) joined.add(id);
    }
    const sums = new Map<number, number>();
    // Roots are taken after all joins, so that the marks and the sums below use the same ones.
    const capped = new Set([...joined].map(sets.rootOf));
    for (const { id, potential } of all.values()) {
      const root = sets.rootOf(id);
      const sum = (sums.get(root) ?? 0) + potential;
      // A joined set gives 1 at most: units of potential 2 and 1 that show the same moment add 1,
      // not 3. A short clip is capped even when alone, while a lone unit of a long clip keeps its
      // 2.
      sums.set(root, capped.has(root) ? Math.min(1, sum) : sum);
    }
    potentials.set(
      section,
      [...sums.values()].reduce((total, sum) => total + sum, 0),
    );
  }
  return potentials;
};

/** Tags every clip that nobody decided about with the section most of it belongs to. */
export const autoTagFromReview = (
  files: FootageFile[],
  review: QualityReview | null | undefined,
  sections: { id: string }[],
): FootageFile[] => {
  const mapped = remapDuplicateNameUnits(review, files);
  if (!isQualityReviewValid(mapped, files)) return files;
  const known = new Set(sections.map(({ id }) => id));
  return files.map((file) => {
    // A file with tagTouched stays as it is even when it has no tag.
    if (file.tag || file.tagTouched) return file;
    const lengths = new Map<string, number>();
    for (const { section, start, end } of qualityUnitsOfFile(mapped.units, file)) {
      if (known.has(section))
        lengths.set(section, (lengths.get(section) ?? 0) + Math.max(0.001, end - start));
    }
    // Lengths add up over separate units: 0–10 and 25–40 in one section make 25 s and beat 10–25
    // in another. On a tie the section met first wins, as the sort is stable.
    const [longest] = [...lengths].sort(([, a], [, b]) => b - a);
    const sourceTag = file.sourceTag ?? null;
    return { ...file, tag: longest?.[0] ?? sourceTag, sourceTag };
  });
};

const isTaggedByHand = (file: FootageFile): boolean => {
  // A tag equal to the remembered one does not count as set by hand, even on a touched file.
  if (file.tag && file.tag === file.rememberedTag) return false;
  return Boolean(file.tagTouched || (file.tag && !file.qualityReviewKey));
};

/** Takes the proposed tags once, and only while nobody has tagged anything by hand. */
export const applyReviewTags = (
  files: FootageFile[],
  key: string | null | undefined,
  recommendFiles: ((files: FootageFile[]) => FootageFile[]) | null | undefined,
  enabled: boolean,
): FootageFile[] => {
  if (!enabled || !key || !recommendFiles) return files;
  // One file tagged by hand stops the proposals for all. An empty list also returns here, since
  // every holds for it.
  if (files.some(isTaggedByHand) || files.every(({ tag }) => tag)) return files;
  const proposals = recommendFiles(files);
  return files.map((file, index) => {
    // Proposals are matched by place, so recommendFiles must keep the order of the files.
    const proposal = proposals[index];
    if (!proposal || file.tag || file.tagTouched) return file;
    // The mark tells isTaggedByHand that this tag was proposed; without it the next call would
    // take it for a manual one.
    return { ...proposal, qualityReviewKey: true };
  });
};
