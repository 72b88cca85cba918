import type { StoredFlow } from '../../../common/films/flow.ts';
import type {
  FullMovieProject,
  FullMovieState,
} from '../../../common/projects/full-movie-project.ts';
import { fullMovieOf, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { isSoundProject } from '../../../common/projects/project-shapes.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { writeMovie } from '../../../common/projects/stored-movie.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { desktopBridge } from '../../bridge.ts';
import { chapterKey, createFilmKeys } from '../../film/keys.ts';
import { keptMovie, refreshMovie } from '../../fullmovie/kept-movies.ts';
import { restoreMovie, storeMovie } from '../../fullmovie/model/movie-record.ts';
import { createMovie, type Movie } from '../../fullmovie/movie.ts';
import { withNotedSizes } from '../../media/noted-sizes.ts';
import {
  listProject,
  refreshProjects,
  useProjectsAndJobs,
} from '../../projects/jobs/projects-and-jobs.ts';
import { hasPath } from '../../projects/library/flow-copies.ts';
import { libraryFromChapters } from '../../projects/library/footage-library.ts';
import {
  attachChapterJobs,
  type ChapterFlow,
  chapterJobsOf,
  storedChapterFlows,
} from '../../projects/library/full-movie-recovery.ts';
import { restoreSavedProject } from '../../projects/library/reopen-movie.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { type CloudJob, getJob } from '../../service/jobs.ts';
import { getUserId } from '../../service/session.ts';
import { parseStored, readStoredLater } from '../../shared/stored-json.ts';
import { useOpenFilm } from '../open-film.ts';
import { useProduct } from '../product.ts';
import { newMovieKey, putMovie, useOpenMovie } from '../shown-movie.ts';

/** The open movie as the highlights see it: its footage and the film it shares it with. */
export const sharedMovieFlow = (): StoredFlow | null => {
  const { projectId, initial, movie } = useOpenMovie.getState();
  if (!projectId) return null;
  const { chapters, sharedHighlightsId, ceremony, sources } =
    movie?.record.getState() ?? restoreMovie(initial ?? {});
  const library = libraryFromChapters(chapters, ceremony.cameras);
  const files = withNotedSizes(library.files, sources);
  return { ...library, files, projectId, highlightProjectId: sharedHighlightsId };
};

/** The movie that is to be worked on, as the screen begins it. */
export const beginMovie = (onOpenProject: (id: string) => void): Movie => {
  const { projectId, initial } = useOpenMovie.getState();
  const movie = createMovie({
    projectId,
    initial,
    storage: tovixProjectStorage,
    getUserId,
    onOpenProject,
    onSaved: (project) => {
      const { name = '' } = project;
      listProject({ ...project, id: movie.projectId });
      useOpenMovie.setState(({ movie: open }) =>
        open?.projectId === movie.projectId ? { projectId: movie.projectId, name } : {},
      );
    },
  });
  return {
    ...movie,
    open: () => {
      useOpenMovie.setState({ movie });
      const shareFootage = () => {
        const film = useOpenFilm.getState().flow?.film.getState();
        // An earlier film of a chapter is not the wedding's highlights.
        if (!film || film.formerChapter || useProduct.getState().mode !== 'full-movie') return;
        const isBegunBeside = useOpenMovie.getState().key === newMovieKey(film.projectId);
        if (movie.isReopened || isBegunBeside) movie.adopt(film);
      };
      shareFootage();
      const stopAdopting = useProduct.subscribe(shareFootage);
      const close = movie.open();
      return () => {
        stopAdopting();
        close();
        if (useOpenMovie.getState().movie === movie) useOpenMovie.setState({ movie: null });
      };
    },
  };
};

export interface MovieOptions {
  chapterId?: string;
  /** Of the chapter that is to open. */
  job?: CloudJob;
  /** Opens where the movie is set up. */
  edit?: boolean;
}

/**
 * Shows the movie that is open already as it is, at the asked chapter: opened anew it would give up
 * what is on its way for it. False: it is another one, or a film that its chapter does not hold.
 */
export const showOpenMovie = (id: string, { chapterId, job, edit }: MovieOptions): boolean => {
  const { movie, projectId } = useOpenMovie.getState();
  if (!movie || projectId !== id || edit) return false;
  const { chapters, ceremony } = movie.record.getState();
  const chapter = chapters.find((own) => own.id === chapterId);
  const films = [chapter?.flow, chapter?.multicam, chapter?.engine === 'zaze' ? ceremony : null];
  if (job && !films.some((film) => film?.cloudJobId === job.jobId)) return false;
  if (chapter) movie.record.setState({ viewedChapterId: chapter.id });
  return true;
};

const quietly = async <Value>(ask: () => Value | Promise<Value>): Promise<Value | null> => {
  try {
    return await ask();
  } catch {
    return null;
  }
};

/** The movie's own screen saves more often than the project is. */
export const withScreenCopy = async (
  id: string,
  saved: LegacyProject | null | undefined,
): Promise<LegacyProject | null> => {
  const key = `tovix.veloran.fullMovie.${id}.${getUserId()}`;
  if (!tovixProjectStorage.available) return saved ?? null;
  const savedAfter = saved ? timeOf(saved.savedAt) : undefined;
  const text = await quietly(() => tovixProjectStorage.request({ op: 'read', key, savedAfter }));
  const copy = parseStored<FullMovieProject>(text);
  return copy && isSoundProject(copy) ? { ...saved, ...copy } : (saved ?? null);
};

/** Saved highlights projects that hold the film of one of the jobs. */
const filmsOfJobs = async (jobIds: Set<string | null | undefined>): Promise<ChapterFlow[]> => {
  const films = await tovixProjectStorage.request({ op: 'list' });
  const own = films.filter(({ cloudJobId }) => cloudJobId && jobIds.has(cloudJobId));
  const loaded = await Promise.all(
    own.map(({ id }) => tovixProjectStorage.request({ op: 'load', id })),
  );
  return loaded.filter((project) => project !== null);
};

const recoveredFilms = async (jobs: CloudJob[]): Promise<ChapterFlow[]> => {
  const reply = await desktopBridge()?.projectDiskRequest({
    op: 'recover-full-movie',
    ownerId: getUserId(),
    jobIds: jobs.map(({ jobId }) => jobId),
    projectIds: jobs.flatMap(({ settings }) => settings?.clientProjectId ?? []),
  });
  return reply?.ok ? (reply.value as ChapterFlow[]) : [];
};

export const MADE_ELSEWHERE =
  'The footage and songs of this full movie are not on this computer. Open it where it was made.';

/** Without its footage or song a movie that was rebuilt would be saved as an empty one. */
const checkInputs = ({ chapters = [] }: FullMovieState): void => {
  const isWhole = chapters.every(
    ({ engine, flow }) => engine !== 'zaze' && flow?.files?.length && hasPath(flow.songs),
  );
  if (!isWhole) throw new Error(MADE_ELSEWHERE);
};

/** The movie's own record says which chapters it has, and which films: nothing else is asked then. */
const isRecordWhole = ({ chapters }: FullMovieState, asked?: CloudJob): boolean => {
  if (asked || !chapters) return false;
  return chapters.every(({ flow, intro }) => {
    const film = flow ?? intro;
    return !film?.cloudJobId || (hasPath(film.files) && hasPath(film.songs));
  });
};

type SavedMovie = FullMovieProject & { id: string };

/** What is missing in the record comes from copies of its films; a record that is lost, from its jobs. */
const fillInRecord = async (
  { id, recovery }: SavedMovie,
  saved: FullMovieState,
  asked?: CloudJob,
) => {
  const isLost = Boolean(recovery) || !saved.chapters;
  const jobs = isLost ? chapterJobsOf(id, useProjectsAndJobs.getState().jobs) : [];
  const filmJobs = (saved.chapters ?? []).map(({ flow, intro }) => (flow ?? intro)?.cloudJobId);
  const films = await quietly(() => filmsOfJobs(new Set([...filmJobs, asked?.jobId])));
  const snapshots = [
    ...(films ?? []),
    ...(await storedChapterFlows(tovixProjectStorage, { saved, jobs, requestedJob: asked })),
    ...(await recoveredFilms(jobs)),
  ];
  return { attached: attachChapterJobs(saved, jobs, snapshots), snapshots };
};

const restoreAndShow = async (
  project: SavedMovie,
  { chapterId, job, edit }: MovieOptions,
  still: () => boolean,
): Promise<boolean> => {
  const { id, recovery, ...record } = project;
  const bridge = desktopBridge();
  // What was left in this page may still change, and is ahead of the disk.
  const kept = keptMovie({ storage: tovixProjectStorage, getUserId }, id);
  const known = kept?.record.getState();
  const saved = known ? storeMovie(known) : (fullMovieOf(project) ?? {});
  const localRun = await quietly(async () => bridge?.getZazeState());
  const { attached, snapshots } =
    !recovery && isRecordWhole(saved, job)
      ? { attached: saved, snapshots: [] }
      : await fillInRecord(project, saved, job);
  if (recovery) checkInputs(attached);

  const { userScopedKey } = createFilmKeys(tovixProjectStorage, getUserId);
  const restored = await restoreSavedProject({
    saved: attached,
    projectId: id,
    chapterId,
    requestedJob: job,
    snapshots,
    localRun,
    getJob,
    fetchJson: async (url) =>
      (await bridge?.fetchJson(url)) ?? { ok: false, error: 'No connection to the application' },
    checkFilesExist: bridge?.checkFilesExist,
    readChapterCache: async ({ chapterStorageId: storageId }) =>
      storageId
        ? readStoredLater(tovixProjectStorage, userScopedKey(chapterKey(FLOW_KEY, storageId)))
        : null,
  });
  if (!still()) return false;
  if (recovery) {
    if (!(await bridge?.saveProject(id, { ...record, id, zaze: writeMovie(restored) })))
      throw new Error('Could not save the recovered project');
    void refreshProjects();
    if (!still()) return false;
  }
  const initial = { ...restored, ...(edit && { openInSetup: true }) };
  if (kept && known) refreshMovie(kept, known, initial);
  putMovie({ key: `${id}_${Date.now()}`, projectId: id, name: record.name ?? '', initial });
  return true;
};

/** Its chapters have told their last changes once it is closed. */
const closeMovie = (id: string): Promise<void> =>
  new Promise((done) => {
    const stop = useOpenMovie.subscribe(({ movie }) => {
      if (movie?.projectId === id) return;
      stop();
      done();
    });
    useOpenMovie.setState({ reopening: id });
  });

/** Opens a full movie as it was left; false when something newer was opened meanwhile. */
export const openMovie = async (
  project: SavedMovie,
  options: MovieOptions,
  still: () => boolean,
): Promise<boolean> => {
  const { id } = project;
  if (useOpenMovie.getState().movie?.projectId !== id)
    return restoreAndShow(project, options, still);
  await closeMovie(id);
  try {
    return await restoreAndShow(project, options, still);
  } finally {
    // Without the film that was asked for it is shown as it was.
    useOpenMovie.setState(({ reopening }) => (reopening === id ? { reopening: null } : {}));
  }
};
