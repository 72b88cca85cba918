import type { StoreApi } from 'zustand/vanilla';
import type { Section } from '../../common/films/sections.ts';
import { sharedSources } from '../../common/media/source.ts';
import type { FlowLike } from '../../common/projects/flow-like.ts';
import type { FullMovieChapter } from '../../common/projects/full-movie-project.ts';
import { CHAPTER_PARTS, customChapterParts } from '../film/model/chapter-parts.ts';
import { withNotedSizes } from '../media/noted-sizes.ts';
import {
  addDetectedCameras,
  detectCamerasFromFolders,
  MAX_CAMERAS,
} from '../projects/library/cameras.ts';
import {
  type FootageLibrary,
  filesInSections,
  libraryFromChapters,
  mergeFootageLibrary,
  shareLibraryFootage,
} from '../projects/library/footage-library.ts';
import { deepEqual } from '../shared/deep-equal.ts';
import { mapSame } from '../shared/keep-identity.ts';
import { memoLast } from '../shared/memo-last.ts';
import { normalizeCameras } from './model/cameras.ts';
import { chapterSectionId } from './model/chapter-preset.ts';
import { chapterKind } from './model/chapters.ts';
import type { MovieRecord } from './model/movie-record.ts';
import { takeFound } from './moved-files.ts';

/** One wedding's footage, shared by the highlights film and all chapters of its full movie. */

/** The highlights film that is open beside the movie. */
export type HighlightsFootage = FlowLike & { projectId?: string };

const OWN_SECTIONS = ['ceremony', 'party', 'reception'];

const sectionsOf = (chapter: FullMovieChapter): Section[] => {
  const kind = chapterKind(chapter);
  if (kind) return CHAPTER_PARTS[kind].parts;
  const { id, name = '' } = chapter;
  return customChapterParts(name, OWN_SECTIONS.includes(id) ? id : chapterSectionId(chapter)).parts;
};

const shareIntoChapters = (chapters: FullMovieChapter[], library: FootageLibrary) =>
  mapSame(chapters, (chapter) => shareLibraryFootage(chapter, sectionsOf(chapter), library));

export interface Sharing {
  /** While the movie is on screen: its footage grows with that of the highlights film. */
  adopt(highlights: HighlightsFootage | null): void;
  /** Gives what is added to every chapter, until the returned function is called. */
  follow(): () => void;
}

export const createSharing = (record: StoreApi<MovieRecord>, isReopened: boolean): Sharing => {
  // Thousands of clips are looked through only once somebody asks.
  const footageOf = memoLast(libraryFromChapters);
  /** A movie that was opened without its cameras' files finds them by the folders of its footage. */
  let findsCameras =
    isReopened && record.getState().ceremony.cameras.every(({ files }) => files.length === 0);

  const isOurs = ({ projectId, files = [] }: HighlightsFootage): boolean => {
    const { sharedHighlightsId, chapters, ceremony, sources } = record.getState();
    if (sharedHighlightsId) return sharedHighlightsId === projectId;
    const footage = footageOf(chapters, ceremony.cameras);
    // One that was left without footage would take that of whichever film is open.
    if (footage.files.length === 0) return !isReopened;
    return sharedSources(files ?? [], withNotedSizes(footage.files, sources)).length > 0;
  };

  const share = (): void => {
    if (record.getState().library.files.length === 0) return;
    takeFound(record);
    const { library, chapters: list, ceremony: own } = record.getState();
    const known = mergeFootageLibrary([library]);
    const next = shareIntoChapters(list, known);
    if (next !== list) record.setState({ chapters: next });
    if (!findsCameras) return;
    const footage = filesInSections(known, [{ id: 'ceremony' } as Section]);
    const found = detectCamerasFromFolders(footage, { maxCameras: MAX_CAMERAS });
    if (found.length === 0) return;
    findsCameras = false;
    const cameras = normalizeCameras(addDetectedCameras(own.cameras, found));
    record.setState({ ceremony: { ...own, cameras } });
  };

  return {
    adopt: (highlights) => {
      if (!highlights?.files?.length || !isOurs(highlights)) return;
      const library = mergeFootageLibrary([highlights]);
      const { projectId: sharedHighlightsId = null } = highlights;
      const now = record.getState();
      if (now.sharedHighlightsId !== sharedHighlightsId) record.setState({ sharedHighlightsId });
      if (!deepEqual(now.library, library)) record.setState({ library });
    },
    follow: () => {
      // The movie is seen before all its footage is looked through.
      const timer = setTimeout(share);
      const stop = record.subscribe((now, before) => {
        if (now.library !== before.library) share();
      });
      return () => {
        clearTimeout(timer);
        stop();
      };
    },
  };
};
