import type { FootageFile } from '../../../common/films/footage.ts';
import { mapTexts } from '../../../common/map-texts.ts';
import type { FlowLike } from '../../../common/projects/flow-like.ts';
import type { LivePart } from '../../../common/projects/full-movie-project.ts';
import { filesInSections, mergeFootageLibrary } from '../../projects/library/footage-library.ts';
import { noteMoved } from '../../projects/library/moved-footage.ts';
import { baseName } from '../../shared/base-name.ts';
import { mapSame } from '../../shared/keep-identity.ts';

export const pathsOf = (footage: { path: string }[]): string[] => footage.map(({ path }) => path);

/** The footage of a chapter that is shown for the first time. */
export const seedLiveChapterFootage = (
  { footage, files, excludedFiles }: LivePart,
  flows: FlowLike[],
  chapterId: string,
): FootageFile[] => {
  if (footage) return footage;
  if (files)
    return files.map((path) => ({
      path,
      name: baseName(path),
      tag: excludedFiles?.includes(path) ? null : chapterId,
    }));
  return filesInSections(mergeFootageLibrary(flows), [{ id: chapterId }]);
};

export const withFootage = (footage: FootageFile[]): Partial<LivePart> => ({
  footage,
  files: pathsOf(footage),
  excludedFiles: pathsOf(footage.filter(({ tag }) => !tag)),
});

/**
 * Clips that are added to a chapter are meant to be in its film. Where it has several sections, or they
 * were left out elsewhere by hand, its user says which are.
 */
export const withOnlySection = (
  footage: FootageFile[],
  { files = [], sections = [] }: LivePart,
): FootageFile[] => {
  const [section, ...others] = sections;
  if (!section || others.length > 0) return footage;
  const known = new Set(files);
  const isNew = ({ path, tag, tagTouched }: FootageFile) => !known.has(path) && !tag && !tagTouched;
  return mapSame(footage, (file) => (isNew(file) ? { ...file, tag: section.id } : file));
};

/** Its film is as good as before when its recordings lie in another folder. */
export const withMovedFiles = (chapter: LivePart, moved: ReadonlyMap<string, string>): LivePart => {
  if (moved.size === 0) return chapter;
  const followed = mapTexts(chapter, (text) => moved.get(text) ?? text);
  const { submittedFiles } = followed;
  if (followed === chapter || !submittedFiles) return followed;
  // Of a finished chapter the wedding's other films see these, and find their own by them.
  return { ...followed, submittedFiles: noteMoved(submittedFiles, moved) };
};

/** What the film is made of. A length that was read meanwhile changes nothing of it. */
export const filmedIn = ({ footage = [] }: LivePart): string =>
  JSON.stringify(footage.map(({ path, tag }) => [path, tag || null]));
