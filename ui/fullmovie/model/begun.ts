import type { FootageFile } from '../../../common/films/footage.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { chapterHasInputs, DEFAULT_CHAPTERS } from './chapters.ts';
import type { MovieRecord } from './movie-record.ts';

const outlineOf = (chapters: FullMovieChapter[]): string =>
  JSON.stringify(chapters.map(({ id, name, engine }) => [id, name, engine ?? null]));

const sectionsOf = (part: FullMovieChapter['flow'] | FullMovieChapter['live']): string =>
  JSON.stringify(part?.sections?.map(({ id }) => id));

/** What a chapter has of the highlights film's footage before anybody has worked on it. */
const isAsShared = (chapter: FullMovieChapter, shared: Map<string, FootageFile>): boolean => {
  const { flow, live, multicam } = chapter;
  const parts = [
    { files: flow?.files ?? [], offered: flow?.sharedOfferedPaths ?? chapter.sharedOfferedPaths },
    { files: live?.footage ?? [], offered: live?.sharedOfferedPaths },
  ];
  const isUntouched = parts.every(({ files, offered }) => {
    const paths = new Set(files.map(({ path }) => path));
    const isLeft = (offered ?? []).every((path) => paths.has(path));
    // Where the highlights film has tagged it anew since, it still has the tag that it came with.
    const isTagShared = ({ path, tag, rememberedTag }: FootageFile) =>
      tag === shared.get(path)?.tag || tag === rememberedTag;
    return isLeft && files.every((file) => shared.has(file.path) && isTagShared(file));
  });
  const isCut = (multicam?.cameras ?? []).some(
    ({ id, files }) => files.length > 0 && !id.startsWith('shared_'),
  );
  const sounds = [flow?.songs, live?.recorders, multicam?.recorderFiles, multicam?.audioFile];
  return (
    isUntouched &&
    !isCut &&
    sounds.every((own) => !own?.length) &&
    (!live || sectionsOf(flow) === sectionsOf(live))
  );
};

/**
 * The movie's user has put something into it. The footage of the highlights film beside it comes by
 * itself: a look at the full movie is no film that somebody has begun.
 */
export const isBegun = ({ chapters, library, ceremony }: MovieRecord): boolean => {
  const { cameras, recorderFiles } = ceremony;
  if (recorderFiles.length > 0 || cameras.some(({ files }) => files.length > 0)) return true;
  if (!chapters.some(chapterHasInputs)) return false;
  if (outlineOf(chapters) !== outlineOf(DEFAULT_CHAPTERS)) return true;
  const shared = new Map(library.files.map((file) => [file.path, file]));
  return chapters.some((chapter) => !isAsShared(chapter, shared));
};
