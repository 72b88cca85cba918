import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { type ChapterParts, customChapterParts } from '../../film/model/chapter-parts.ts';

/** The section under which a montage chapter's own footage is tagged. */
export const chapterSectionId = ({ id }: FullMovieChapter): string =>
  id === 'reception' ? 'reception' : `custom_${id}`;

const presets = new Map<string, ChapterParts>();

/** The same record for as long as the chapter keeps its name. */
export const customChapterPreset = (chapter: FullMovieChapter): ChapterParts => {
  const { id, name = '' } = chapter;
  const key = JSON.stringify([id, name]);
  const preset = presets.get(key) ?? customChapterParts(name, chapterSectionId(chapter));
  presets.set(key, preset);
  return preset;
};
