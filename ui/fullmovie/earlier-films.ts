import type { FlowState, FormerChapter } from '../../common/films/flow.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { timeOf } from '../../common/projects/times.ts';
import { replacedFilm } from '../film/last-film.ts';
import type { Account } from '../film/place.ts';
import type { FilmStore } from '../film/saving.ts';
import { weddingDateText } from '../projects/library/wedding-date.ts';
import { replacedProject } from '../veloran/flow/save-plan.ts';
import { givenName, listed } from './saving.ts';

/** A chapter's film that another one has replaced stays whole: as a highlights film of the same couple. */

/** Tells the couple, or their day, and the chapter. */
export const earlierFilmName = (
  { name, movieId }: FormerChapter,
  date: string | null | undefined,
): string => {
  const couple = givenName(movieId) ?? weddingDateText(date ?? listed(movieId)?.weddingDate);
  return `${couple} · Earlier ${name}`;
};

interface Chapter {
  movieId: string;
  /** It may be renamed while its film is made. */
  name(): string;
  film: FilmStore;
}

const earlierProject = ({ movieId, name }: Chapter, flow: FlowState): ProjectRecord => {
  const formerChapter = { name: name(), movieId };
  const times = flow.drafts.map(({ createdAt }) => timeOf(createdAt));
  return {
    id: movieId,
    name: earlierFilmName(formerChapter, flow.weddingDate),
    renamed: true,
    // When it was made: whoever looks for the last film that was worked on finds another one.
    ...{ createdAt: Math.min(...times), savedAt: Math.max(...times) },
    filesCount: flow.files.length,
    hasBoard: true,
    flow: { ...flow, formerChapter },
  };
};

/** Keeps each film of the chapter that is replaced, until the returned function is called. */
export const keepEarlierFilms = (chapter: Chapter, { storage, getUserId }: Account) => {
  const { film } = chapter;
  const writes = storage.writesOf(getUserId());
  let isKeeping = false;

  const keep = async (earlier: FlowState): Promise<void> => {
    const projects = await writes.request({ op: 'list' });
    const { cloudJobId } = earlier;
    // The page may have ended in between, and its user have gone on with that film.
    if (projects.some((known) => known.cloudJobId === cloudJobId && known.lastMovie)) return;
    const project = replacedProject(earlierProject(chapter, earlier), projects);
    if (project) await writes.request({ op: 'save', project });
  };

  const look = async (): Promise<void> => {
    const { lastFilm } = film.getState();
    const earlier = isKeeping ? null : replacedFilm(film.getState());
    if (!earlier) return;
    isKeeping = true;
    try {
      await keep(earlier);
      film.setState((now) => (now.lastFilm === lastFilm ? { lastFilm: null } : now));
    } catch {
      // The storage told the user; the film stays with its chapter until there is room for it.
    }
    isKeeping = false;
  };
  void look();
  return film.subscribe(() => void look());
};
