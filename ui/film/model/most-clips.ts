import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { QualityReview, ReviewUnit } from '../../../common/films/footage-scan.ts';
import { withHeldTags } from './file-tags.ts';
import { qualityUnitsOfFile, remapDuplicateNameUnits } from './quality-review.ts';

/** The service makes no film of more. */
export const MOST_CLIPS = 500;

export const hasTooManyClips = ({
  files,
  sections,
}: Pick<FlowState, 'files' | 'sections'>): boolean =>
  withHeldTags(files, sections).filter(({ tag }) => tag).length > MOST_CLIPS;

/** Long recordings have many moments, and are worth more; nothing is worth as much as a marked one. */
const worthOf = ({ moments }: FootageFile, units: readonly ReviewUnit[]): number =>
  moments?.length
    ? Number.MAX_VALUE
    : units.reduce((sum, { potential, recommend }) => sum + potential * (recommend ? 2 : 1), 0);

/** Going on by this share of a whole, and around, one comes to all its parts alike. */
const EVEN_STEP = (Math.sqrt(5) - 1) / 2;

/**
 * As many of the tagged clips as a film can be made of. Those that are left out are the weaker ones of
 * the largest sections, and of equal ones some from every hour.
 */
export const bestClips = <Clip extends FootageFile>(
  files: Clip[],
  review: QualityReview | null | undefined,
): Set<Clip> => {
  const units = remapDuplicateNameUnits(review, files)?.units ?? [];
  const counts = new Map<Clip['tag'], number>();
  const ranked = files
    .filter(({ tag }) => tag)
    .map((file, place) => {
      const worth = worthOf(file, qualityUnitsOfFile(units, file));
      return { file, worth, turn: (place * EVEN_STEP) % 1 };
    })
    .sort((a, b) => b.worth - a.worth || a.turn - b.turn)
    .map(({ file }) => {
      const rank = counts.get(file.tag) ?? 0;
      counts.set(file.tag, rank + 1);
      return { file, rank };
    })
    .sort((a, b) => a.rank - b.rank);
  return new Set(ranked.slice(0, MOST_CLIPS).map(({ file }) => file));
};
