import type {
  FullMovieChapter,
  FullMovieProject,
  FullMovieState,
} from '../../../common/projects/full-movie-project.ts';
import { isFullMovie } from '../../../common/projects/legacy-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { takeExportMark } from '../../fullmovie/export-mark.ts';
import { isInFilm } from '../../fullmovie/model/chapter-status.ts';
import { addToast, dismissToast } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { readResumeProduct } from '../resume.ts';
import { useOpenMovie } from '../shown-movie.ts';
import { openProject } from './open-project.ts';

const NOTICE_MS = 20_000;
const NOT_EXPORTED = 'The export of your full movie was interrupted.';

const hasFilm = ({ engine, flow, uncut, live }: FullMovieChapter, { result }: FullMovieState) =>
  Boolean(engine === 'zaze' ? result : (flow?.review ?? uncut?.result ?? live?.result));

/** It was being made when Tovix was left, in the place of a film that it has, too. */
const wasLeft = ({ engine, flow, live }: FullMovieChapter, { runState }: FullMovieState) =>
  flow?.generateState === 'running' ||
  (engine === 'zaze' ? runState : live?.runState)?.status === 'processing';

/** Some chapter was given footage or a song, and has no film of it. */
const isUnfinished = (movie: FullMovieState): boolean =>
  (movie.chapters ?? []).some((chapter) => {
    const isBegun = isInFilm(chapter, { cameras: movie.cameras ?? [] });
    return isBegun && (wasLeft(chapter, movie) || !hasFilm(chapter, movie));
  });

/** What is to be told of a movie that was left; null: it is finished. */
const noticeOf = (
  { id, zaze = {} }: FullMovieProject,
  exportedId: string | null,
): string | null => {
  if (id === exportedId) return NOT_EXPORTED;
  return isUnfinished(zaze) ? 'Your last full movie is not finished yet.' : null;
};

/** A start begins with an empty movie: who left one before it was finished hears where it is. */
export const tellOfUnfinishedMovie = (): (() => void) => {
  const exportedId = takeExportMark();
  const stops: (() => void)[] = [];
  const stop = (): void => {
    for (const end of stops.splice(0)) end();
  };
  const look = (): void => {
    const { projects, projectsLoaded } = useProjectsAndJobs.getState();
    if (!projectsLoaded) return;
    stop();
    const movies = projects.filter(isFullMovie);
    const [latest] = movies.sort((a, b) => timeOf(b.savedAt) - timeOf(a.savedAt));
    const last = movies.find(({ id }) => id === exportedId) ?? latest;
    const message = last && noticeOf(last, exportedId);
    if (!message) return;
    const notice = addToast({
      message,
      action: { label: 'Open', onClick: () => void openProject(last.id) },
      durationMs: NOTICE_MS,
    });
    stops.push(
      () => dismissToast(notice),
      useOpenMovie.subscribe(({ projectId }) => projectId === last.id && stop()),
    );
  };
  if (!readResumeProduct()) {
    stops.push(useProjectsAndJobs.subscribe(look));
    look();
  } else if (exportedId) {
    // A page that is loaded anew has its movie open again, but not what it was doing.
    addToast({ message: NOT_EXPORTED, durationMs: NOTICE_MS });
  }
  return stop;
};
