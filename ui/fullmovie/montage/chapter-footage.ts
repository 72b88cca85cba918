/*
 * Brings the wedding's clips and section styles into a chapter's flow, and keeps its clips in line
 * with its sections. Following takes from the wedding at once and again on its changes. Both
 * following and changing sections use the film's sharedOfferedPaths, the memory of what was
 * offered before, so that a clip the user removed does not come back with the next change.
 */
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import {
  filesInSections,
  mergeSharedFiles,
  reofferSharedFiles,
} from '../../projects/library/footage-library.ts';
import { foundSince } from '../../projects/library/moved-footage.ts';
import {
  adoptNewerSectionStyles,
  mergeSectionLists,
} from '../../projects/library/section-styles.ts';
import type { Flow } from '../../veloran/flow/flow.ts';
import { findDoubles, joinDoubles } from '../doubled-clips.ts';
import type { Movie } from '../movie.ts';
import { followWedding, weddingFootage } from '../wedding-footage.ts';

/**
 * Compared in normalized form, so that two spellings of one id count as the same section.
 */
const idsOf = (sections: Section[]): Set<string> =>
  new Set(sections.map(({ id }) => normalizeSectionId(id)));

/** A chapter's footage and sections, in step with those of the wedding. */
export const createChapterFootage = (movie: Movie, { film, footage, cutMap, making }: Flow) => {
  const library = () => weddingFootage(movie.record.getState());

  /** The wedding's footage of these sections comes into the chapter, once. */
  const take = (): void => {
    const shared = library();
    const moved = foundSince(film.getState().files, shared.files);
    if (moved.size > 0) footage.followFiles(moved);
    // Read only after followFiles, so that the merge works with the files as that call left them.
    const { files, sections, review, sharedOfferedPaths } = film.getState();
    // The same array back means no newer style, and then the store is not written.
    const styled = adoptNewerSectionStyles(sections, shared.sections);
    if (styled !== sections) film.setState({ sections: styled });
    // Moved files and styles are taken at all times, but new clips wait while there is a review or
    // a film is being made.
    if (review || making.getState().what !== null) return;
    // A copy that the merge adds paths to: if it has grown, it is saved even when no clip came in.
    const offered = new Set(sharedOfferedPaths);
    const merged = mergeSharedFiles(files, filesInSections(shared, sections), offered);
    if (merged !== files || offered.size !== sharedOfferedPaths.length)
      film.setState({ files: merged, sharedOfferedPaths: [...offered] });
    // The user has just added them: a movie that was opened again waited for a press of "Try again".
    if (merged.length > files.length) footage.state.setState({ confirmed: true });
  };

  const joinDoubled = async (): Promise<void> => {
    const doubles = await findDoubles(library().files);
    // Read after the search, since the chapter's files may have changed while it ran.
    const { files } = film.getState();
    if (files.some(({ path }) => doubles.has(path)))
      footage.changeFiles(joinDoubles(files, doubles), doubles);
  };

  return {
    follow: (): (() => void) => {
      take();
      void joinDoubled();
      return followWedding(movie.record, take);
    },

    /** A section that goes takes its footage with it; one that comes brings the wedding's. */
    changeSections: (next: Section[]): void => {
      const { sections, files, sharedOfferedPaths } = film.getState();
      const [before, after] = [idsOf(sections), idsOf(next)];
      const added = next.filter(({ id }) => !before.has(normalizeSectionId(id)));
      // From [preparation, outdoor] to [outdoor, party] the clips of preparation go. Clips whose
      // tag was no section before stay.
      const isGone = (tag: string) => before.has(tag) && !after.has(tag);
      const left = files.filter(({ tag }) => !isGone(normalizeSectionId(tag)));
      if (left.length < files.length) footage.changeFiles(left);
      // Sections without finite times have no place in the song yet. If there is one, the added
      // sections are merged into the old list instead of putting the new list in as it stands.
      const isLaid = next.every(({ start, end }) => Number.isFinite(start) && Number.isFinite(end));
      cutMap.changeSections(isLaid ? next : mergeSectionLists(sections, added));
      if (added.length === 0) return;
      const offered = new Set(sharedOfferedPaths);
      const shared = filesInSections(library(), added);
      // The files are read from the store again, because the list from above may still hold clips
      // that were just taken out.
      footage.changeFiles(reofferSharedFiles(film.getState().files, shared, offered));
      film.setState({ sharedOfferedPaths: [...offered] });
    },
  };
};
