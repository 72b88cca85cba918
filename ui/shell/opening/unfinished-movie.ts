import type {
  FullMovieChapter,
  FullMovieProject,
  FullMovieState,
} from '../../../common/projects/full-movie-project.ts';
import {
  fullMovieOf,
  isFullMovie,
  type LegacyProject,
} from '../../../common/projects/legacy-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { takeExportMarks } from '../../fullmovie/export-mark.ts';
import { isBegun } from '../../fullmovie/model/begun.ts';
import { isInFilm } from '../../fullmovie/model/chapter-status.ts';
import { restoreMovie } from '../../fullmovie/model/movie-record.ts';
import { isExporting, movieExports } from '../../fullmovie/whole-film.ts';
import { addToast, dismissToast } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { readResumeProduct } from '../resume.ts';
import { useOpenMovie } from '../shown-movie.ts';
import { withScreenCopy } from './open-movie.ts';
import { openProject } from './open-project.ts';

const NOTICE_MS = 20_000;

const hasFilm = ({ engine, flow, live, multicam }: FullMovieChapter, { result }: FullMovieState) =>
  Boolean(engine === 'zaze' ? result : (flow?.review ?? live?.result ?? multicam?.result));

/** It was being made when Tovix was left, in the place of a film that it has, too. */
const wasLeft = ({ engine, flow, multicam }: FullMovieChapter, { runState }: FullMovieState) =>
  flow?.generateState === 'running' ||
  (engine === 'zaze' ? runState : multicam?.runState)?.status === 'processing';

/** Some chapter was given footage or a song, and has no film of it. */
const isUnfinished = (project: LegacyProject): boolean => {
  const movie = fullMovieOf(project);
  if (!movie || !isBegun(restoreMovie(movie))) return false;
  return (movie.chapters ?? []).some((chapter) => {
    const isBegun = isInFilm(chapter, { cameras: movie.cameras ?? [] });
    return isBegun && (wasLeft(chapter, movie) || !hasFilm(chapter, movie));
  });
};

/** A start begins with an empty movie: who left one before it was finished hears where it is. */
export const tellOfUnfinishedMovie = (): (() => void) => {
  const stops: (() => void)[] = [];
  const stop = (): void => {
    for (const end of stops.splice(0)) end();
  };
  const tell = (message: string, { id }: FullMovieProject): (() => void) => {
    const notice = addToast({
      message,
      action: { label: 'Open', onClick: () => void openProject(id) },
      durationMs: NOTICE_MS,
    });
    const takeBack = () => dismissToast(notice);
    stops.push(takeBack);
    return takeBack;
  };
  let isOver = false;
  const tellIfUnfinished = async (listed: FullMovieProject, id: string): Promise<void> => {
    // A movie that was left as its last film was finished is listed as it was before.
    const last = await withScreenCopy(id, listed);
    if (isOver || !last || !isUnfinished(last)) return;
    if (useOpenMovie.getState().projectId === id) return;
    const takeBack = tell('Your last full movie is not finished yet.', listed);
    stops.push(useOpenMovie.subscribe(({ projectId }) => projectId === id && takeBack()));
  };
  const look = (): void => {
    const { projects, projectsLoaded } = useProjectsAndJobs.getState();
    if (!projectsLoaded) return;
    stop();
    const movies = projects.filter(isFullMovie);
    const ids = new Set(movies.map(({ id }) => id));
    // One that goes on, in a page whose user has logged out and in again, was not cut off. That of
    // another account is told once that is back.
    const cutOff = takeExportMarks((id) => isExporting(id) || !ids.has(id));
    const exported = movies.filter(({ id = '' }) => cutOff.includes(id));
    for (const movie of exported) {
      const { id = '' } = movie;
      const which = exported.length > 1 ? `“${movie.name}”` : 'your full movie';
      const takeBack = tell(`The export of ${which} was interrupted.`, movie);
      stops.push(movieExports.subscribe(() => isExporting(id) && takeBack()));
    }
    const [last] = movies.sort((a, b) => timeOf(b.savedAt) - timeOf(a.savedAt));
    // A page that is loaded anew has its movie open again.
    if (exported.length > 0 || readResumeProduct() || !last?.id || !isUnfinished(last)) return;
    void tellIfUnfinished(last, last.id);
  };
  stops.push(useProjectsAndJobs.subscribe(look));
  look();
  return () => {
    isOver = true;
    stop();
  };
};
