import type { Review } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import { sectionColor } from '../../film/model/sections.ts';
import { baseName } from '../../shared/base-name.ts';
import { reviewSelections } from './board-rows.ts';
import type { BoardFile, BoardFiles } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';

/** One part of the wedding day as it lies on the board. */
export interface SectionCluster extends Section {
  color: string;
  files: BoardFile[];
  /** The review gave it nothing, and the music no place: it is not shown. */
  emptyByAssignment: boolean;
}

const DEFAULT_SECTIONS: Section[] = [
  { id: 'preparation', label: 'Preparation' },
  { id: 'outdoor', label: 'Outdoor shoot' },
];

/** The section of each source, by its name. */
const assignments = (review: Review | null): Map<string, string> => {
  const sections = new Map<string, string>();
  const assign = (name: string, section: string | undefined) => {
    if (name && section && !sections.has(name)) sections.set(name, normalizeSectionId(section));
  };
  for (const { file, path, relative_path, section_id } of review?.sources ?? [])
    assign(file || baseName(path || relative_path || ''), section_id);
  for (const { file, path, section_id } of reviewSelections(review))
    assign(file || baseName(path ?? ''), section_id);
  return sections;
};

/** A review that only selects shots may have been made of one section alone: all files are its. */
const onlySection = (review: Review | null): string | null => {
  if (!review?.schema?.includes('_select')) return null;
  const sections = new Set(
    reviewSelections(review).map(({ section_id }) => normalizeSectionId(section_id)),
  );
  const [section = ''] = sections;
  return sections.size === 1 ? section : null;
};

const createFileSharing = (
  review: Review | null,
  files: BoardFile[],
  count: number,
): ((id: string, index: number) => BoardFile[]) => {
  const only = onlySection(review);
  if (only !== null) return (id) => (id === only ? files : []);
  const sections = assignments(review);
  if (sections.size > 0)
    return (id) => files.filter(({ cloudName }) => sections.get(cloudName) === id);
  const share = Math.ceil(files.length / count);
  return (_id, index) => files.slice(index * share, (index + 1) * share);
};

export const sectionClusters = (
  sections: Section[],
  { review, files }: { review: Review | null; files: BoardFiles },
  /** The film's shots, and the places that its music has for them. */
  inFilm: Pick<FilmEntry, 'sectionId'>[],
): SectionCluster[] => {
  const shown = sections.length > 0 ? sections : DEFAULT_SECTIONS;
  const filesOf = createFileSharing(review, [...files.values()], shown.length);
  const isAssigned = assignments(review).size > 0;
  const ofFilm = new Set(inFilm.map(({ sectionId }) => sectionId));
  return shown.map((section, index) => {
    const id = normalizeSectionId(section.id);
    const own = filesOf(id, index);
    return {
      ...section,
      color: section.color || sectionColor(section.id, index),
      files: own,
      emptyByAssignment: isAssigned && own.length === 0 && !ofFilm.has(id),
    };
  });
};
