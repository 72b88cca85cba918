/*
 * Brings the user from a cloud job to the project it belongs to, along one of three routes: a
 * chapter of a full movie, a film on its board, or a media pool project. resumeJob picks the route
 * and is the one place where failures are logged and told. The chapter and board routes look among
 * saved work first and ask the service for a film only when nothing there holds this job. The
 * check made by beginOpening is handed down as still and asked again after slow steps, so that an
 * opening that is no longer current leaves the screen alone.
 */
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { createFilmKeys } from '../../film/keys.ts';
import { atStep, readWorkingFilm } from '../../film/working-film.ts';
import { addToast } from '../../kit/toasts.tsx';
import { showEarlierFilm } from '../../mediapool/last-film.ts';
import { montageOf } from '../../projects/jobs/chapters.ts';
import {
  type ChapterRef,
  chapterOfFullMovie,
  isVeloranJob,
  jobProductKind,
} from '../../projects/jobs/job-kinds.ts';
import { projectOfJob } from '../../projects/jobs/project-of-job.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { hasPath } from '../../projects/library/flow-copies.ts';
import { isLostChapter } from '../../projects/library/reopen-movie.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { getUserId } from '../../service/session.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import { openSavedFilm, showFilm, useOpenFilm } from '../open-film.ts';
import { showProduct } from '../product.ts';
import { putMovie } from '../shown-movie.ts';
import { chaptersOfMovie, projectOfChapter } from './chapter-films.ts';
import { earlierFilm, filmFromCloud } from './film-of-job.ts';
import { openProject } from './open-project.ts';
import { beginOpening, endOpening } from './opens.ts';
import { savedProjectForJob } from './project-order.ts';

/** Opens the project behind a cloud job, or its progress. */

const tell = (message: string) => addToast({ message });
const tellError = (message: string) => addToast({ message, type: 'error' });

/** A chapter whose full movie is gone opens as the only one of a new movie. */
const openLoneChapter = async (
  job: CloudJob,
  chapter: ChapterRef,
  still: StillCurrent,
): Promise<void> => {
  // A failed request is not caught here, unlike in showFilmFromCloud: it rejects up to resumeJob,
  // which tells that the chapter could not be opened.
  const flow = await filmFromCloud(job);
  if (!still()) return;
  if (!flow) throw new Error('The service has no film of this chapter');
  const { id, name } = chapter;
  // The time in the key gives a second opening of the same job a key of its own. The chapter keeps
  // its id, and openChapterId names that same id, so the movie opens on it.
  putMovie({
    key: `chapter_${job.jobId}_${Date.now()}`,
    projectId: null,
    name: name ?? '',
    initial: {
      openChapterId: id,
      openExisting: true,
      chapters: [{ id, name, engine: null, flow }],
    },
  });
  showProduct('full-movie');
};

const FROM_CLOUD =
  'Board restored from the cloud. Original files are not on this computer, so tiles may appear dark.';

const SONG_UNKNOWN =
  'Nobody knows any more which song this film had. Choose it in Song before you make its next round.';

/** Null: the service has none; undefined: it did not answer. */
const tellNoFilm = (film: null | undefined): void => {
  // The strict comparison matters: null and undefined lead to different messages, and only the
  // second one asks the user to try again.
  if (film === null) tell('No local copy of this board on this computer.');
  else
    tellError(
      "Couldn't reach the cloud to restore this board. Check your connection and try again.",
    );
};

const showFilmFromCloud = async (
  job: CloudJob,
  films: ProjectIndexEntry[],
  still: StillCurrent,
): Promise<void> => {
  // A rejection becomes undefined, which tellNoFilm reads as no answer, while a null from
  // filmFromCloud passes through as it is.
  const flow = await filmFromCloud(job, films).catch(() => undefined);
  if (!still()) return;
  if (flow) await showFilm({ flow }, { still, notice: FROM_CLOUD });
  else tellNoFilm(flow);
};

/** A film that a project had before, and nobody has kept for it: as a project of its own. */
const showFormerFilm = async (
  project: ProjectRecord,
  job: CloudJob,
  films: ProjectIndexEntry[],
  still: StillCurrent,
): Promise<void> => {
  const film = await earlierFilm(project, job, films).catch(() => undefined);
  if (!still()) return;
  if (!film) return tellNoFilm(film);
  const { formerChapter } = project.flow;
  // The former chapter comes from the project, even over one that the film brought along. For a
  // chapter, that project is the record resumeChapter gets from projectOfChapter.
  const own = { ...film, flow: { ...film.flow, formerChapter } };
  // Saved by itself first it would be called after a date, and be another couple's. The storage tells of a full disk.
  await tovixProjectStorage.request({ op: 'save', project: own }).catch(() => {});
  await showFilm(own, { still, notice: !hasPath(own.flow.songs) ? SONG_UNKNOWN : undefined });
};

/** With the last changes of the open one. */
const savedFilms = async (): Promise<ProjectIndexEntry[]> => {
  // Without storage the list is empty, so callers go on as if nothing were saved.
  if (!tovixProjectStorage.available) return [];
  // Awaited before the list is read, or the index could still lack what changed in the open film.
  await useOpenFilm.getState().flow?.project.saveMeanwhile();
  return tovixProjectStorage.request({ op: 'list' });
};

/** On its board: as its project has it, and only without one made of what the service keeps. */
const resumeFilm = async (job: CloudJob, still: StillCurrent): Promise<void> => {
  const { jobId } = job;
  const { flow: open } = useOpenFilm.getState();
  // The film on screen is already this job's, so nothing is loaded and only its step and the
  // product change.
  if (open?.film.getState().cloudJobId === jobId) {
    // Begun anew, it would give up its upload.
    open.steps.show('grid');
    return showProduct('highlights');
  }
  const films = await savedFilms();
  // The project found may hold another job by now, hence the comparison below. If job_1 finds a
  // project whose cloudJobId is job_2, that project is not opened as it stands; its record is
  // loaded further down and job_1 is shown as a former film of it.
  const listed = savedProjectForJob(films, job);
  if (listed?.cloudJobId === jobId) {
    await openSavedFilm(listed.id, { still, step: 'grid' });
    return;
  }
  const keys = createFilmKeys(tovixProjectStorage, getUserId);
  // The working film is read only when no film is open.
  const left = open ? null : await readWorkingFilm(tovixProjectStorage, keys);
  if (left?.flow.cloudJobId === jobId) return showFilm(atStep(left, 'grid'), { still });
  const project = listed && (await tovixProjectStorage.request({ op: 'load', id: listed.id }));
  if (!project) return showFilmFromCloud(job, films, still);
  await showFormerFilm(project, job, films, still);
};

/** Where the film of a chapter is: in its movie, in a project of its own, or with the service alone. */
const resumeChapter = async (
  job: CloudJob,
  listed: ChapterRef,
  still: StillCurrent,
): Promise<void> => {
  const { jobId } = job;
  await refreshProjects();
  // Looked up again because the projects were just refreshed; the chapter found before that serves
  // when the new list has none.
  const chapter = chapterOfFullMovie(job, useProjectsAndJobs.getState().projects) ?? listed;
  const movieId = chapter.projectId ?? job.settings.fullMovieChapter?.parentProjectId;
  const chapters = movieId ? await chaptersOfMovie(movieId) : [];
  const films = await savedFilms();
  if (!still()) return;
  // Chapters exist only when movieId does, so movieId is set whenever this is called. The job goes
  // along only for a lost chapter.
  const open = async ({ id }: FullMovieChapter, asked?: CloudJob) =>
    void (await openProject(movieId, { chapterId: id, job: asked }));

  // The order decides between films of one chapter. If its montage has cloudJobId job_2 and a
  // lastFilm of job_1, then job_2 matches here, and job_1 matches only in the later search through
  // lastFilm, unless a saved project of its own holds it.
  const own = chapters.find((one) => montageOf(one)?.cloudJobId === jobId);
  if (own) return open(own);
  if (films.some(({ cloudJobId }) => cloudJobId === jobId)) return resumeFilm(job, still);
  if (!movieId) return openLoneChapter(job, chapter, still);
  // It may be needed again: another one is made in its place.
  const before = chapters.find((one) => montageOf(one)?.lastFilm?.cloudJobId === jobId);
  if (before) return open(before);
  // Reached only when no chapter holds this job, neither as its current film nor as its last one.
  const lost = chapters.find((one) => one.id === chapter.id && isLostChapter(one));
  if (lost) return open(lost, job);
  await showFormerFilm(projectOfChapter(movieId, chapter, chapters), job, films, still);
};

const resumeMediaPool = async (job: CloudJob, still: StillCurrent): Promise<void> => {
  await refreshProjects();
  if (!still()) return;
  const own = projectOfJob(useProjectsAndJobs.getState().projects, job);
  if (own) {
    const isOpen = await openProject(own.id);
    // True for an untyped project that has moved on to another job but still lists this one: with
    // cloudJobId job_2 and madeFilms of job_1, opening job_1 shows the earlier film, and opening
    // job_2 just opens the project.
    const isEarlier = !own.type && own.cloudJobId !== job.jobId && own.madeFilms?.[job.jobId];
    if (isOpen && isEarlier && job.status === 'done') await showEarlierFilm(job);
  } else tell('No local copy of this project. Re-import the source clips to edit it.');
};

export const resumeJob = async (job: CloudJob): Promise<void> => {
  const { projects } = useProjectsAndJobs.getState();
  const chapter = chapterOfFullMovie(job, projects);
  // Taken before the first await, so the whole route runs under one check.
  const still = beginOpening(jobProductKind(job, projects));
  try {
    if (chapter) await resumeChapter(job, chapter, still);
    else if (isVeloranJob(job)) await resumeFilm(job, still);
    else await resumeMediaPool(job, still);
  } catch (error) {
    console.error('[project-resume]', error);
    const what = chapter ? "Couldn't open this chapter." : 'Could not open the project.';
    // The error is logged in either case, but the user hears of it only while this opening is the
    // current one.
    if (still()) tellError(`${what} Please try again.`);
  } finally {
    endOpening(still);
  }
};
