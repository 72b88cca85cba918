/*
 * Builds the state that a round of wishes works on, from a job and the cuts of its film.
 * `openRound` settles the sections first, because their ids go into `readFootage`, then has the
 * footage watched and lets `roundOf` put it all together.
 */
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { type Footage, readFootage, watchFootage } from '../../../footage/job-footage.ts';
import type { Source } from '../../../footage/moments.ts';
import type { Job } from '../../../jobs/job.ts';
import { listOf, recordOf } from '../../../requests/fields.ts';
import type { Files } from '../../../storage/files.ts';
import type { Cut, Round, SectionName } from './round.ts';

export const sectionsOf = ({ settings }: Job, baseline: Cut[]): SectionName[] => {
  const contract = recordOf(settings.approvedSongContract);
  const named = [...listOf(settings.veloranSections), ...listOf(contract.content_sections)]
    .map(recordOf)
    .map(({ id, label }) => ({ id: normalizeSectionId(id), label: String(label ?? '') }));
  // These come last because the first of equal ids wins below: a section named in the settings
  // keeps its label, and the empty one is used just for ids that appear in the cuts alone.
  const others = baseline.map(({ sectionId }) => ({ id: sectionId, label: '' }));
  return [...named, ...others].filter(
    ({ id }, place, all) => id !== '' && all.findIndex((other) => other.id === id) === place,
  );
};

/**
 * `cuts` is a copy, so that `before` still shows the old film when the changes are worked out. The
 * copied sources all have `slows` false; `fast` remembers the files where it was true.
 */
export const roundOf = (
  baseline: Cut[],
  sections: SectionName[],
  { footage, sources }: { footage: Footage[]; sources: Source[] },
): Round => ({
  ...{ before: baseline, cuts: [...baseline], sections },
  sources: sources.map((source) => ({ ...source, slows: false })),
  fast: new Set(sources.filter(({ slows }) => slows).map(({ file }) => file)),
  files: footage.map(({ file }) => file),
  ...{ unwanted: new Set(), sentAway: [], kept: new Set(), upright: new Map() },
});

/** A round with the footage of its film, which was watched for the proposal already. */
export const openRound = async (
  job: Job,
  baseline: Cut[],
  files: Files,
  signal: AbortSignal,
): Promise<Round> => {
  const sections = sectionsOf(job, baseline);
  const ids = sections.map(({ id }) => id);
  const footage = readFootage(job, ids);
  const sources = await watchFootage(job, footage, files, () => {}, signal);
  return roundOf(baseline, sections, { footage, sources });
};
