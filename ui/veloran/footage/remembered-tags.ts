import type { FootageFile } from '../../../common/films/footage.ts';
import type { FlowLike } from '../../../common/projects/flow-like.ts';
import type { FilmStore } from '../../film/saving.ts';
import {
  applyRememberedTags,
  latestTagsByPath,
  tagsOfSections,
} from '../../projects/library/footage-tags.ts';
import { createRuns } from '../../shared/latest-run.ts';

/** The owner's other films that hold some of the files. */
export type FindFilms = (files: FootageFile[]) => Promise<FlowLike[]>;

const undecided = (files: FootageFile[]): FootageFile[] =>
  files.filter(({ path, tag, tagTouched }) => path && !tag && !tagTouched);

const pathsOf = (files: FootageFile[]): string =>
  undecided(files)
    .map(({ path }) => path)
    .join('\n');

/** Clips that another film of the owner's knows come with the section they have there. */
export const followRememberedTags = (film: FilmStore, findFilms: FindFilms): (() => void) => {
  const runs = createRuns();
  let asked = '';

  const look = async (files: FootageFile[]): Promise<void> => {
    const paths = pathsOf(files);
    if (paths === asked) return;
    asked = paths;
    const still = runs.begin();
    if (!paths) return;
    const found = await findFilms(undecided(files)).catch(() => []);
    if (!still()) return;
    const { files: current, projectId, chapterStorageId, sections } = film.getState();
    // The saved copy of this very film would bring back the tags that were just taken off here.
    const films = found.filter((other) => other.submittedFiles || other.projectId !== projectId);
    if (films.length === 0) return;
    const known = latestTagsByPath(films);
    const tagged = applyRememberedTags(
      current,
      chapterStorageId ? tagsOfSections(known, sections) : known,
    );
    if (tagged !== current) film.setState({ files: tagged });
  };

  void look(film.getState().files);
  const stop = film.subscribe(({ files }, before) => {
    if (files !== before.files) void look(files);
  });
  return () => {
    runs.drop();
    stop();
  };
};
