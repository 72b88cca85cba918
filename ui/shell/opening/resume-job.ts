import type { StoredFlow } from '../../../common/films/flow.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { desktopBridge } from '../../bridge.ts';
import { BOARD_LAYOUT_KEY, createFilmKeys, PROJECTS_KEY } from '../../film/keys.ts';
import { addToast } from '../../kit/toasts.tsx';
import { showEarlierFilm } from '../../mediapool/last-film.ts';
import {
  type ChapterRef,
  chapterOfFullMovie,
  isVeloranJob,
  jobProductKind,
} from '../../projects/jobs/job-kinds.ts';
import { projectOfJob } from '../../projects/jobs/project-of-job.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { type CloudJob, getJob } from '../../service/jobs.ts';
import { getUserId } from '../../service/session.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import { pause } from '../../shared/pause.ts';
import { readStored } from '../../shared/stored-json.ts';
import { showFilm, useOpenFilm } from '../open-film.ts';
import { showProduct } from '../product.ts';
import { putMovie } from '../shown-movie.ts';
import { type BoardResume, prepareBoardResume } from './board-resume.ts';
import { openProject } from './open-project.ts';
import { beginOpening, endOpening } from './opens.ts';
import { savedProjectForJob } from './project-order.ts';

/** Opens the project behind a cloud job, or its progress. */

const tell = (message: string) => addToast({ message });
const tellError = (message: string) => addToast({ message, type: 'error' });

/** What is read comes from the stored values; what is written waits until it is sure to be used. */
const stage = (read: (key: string) => string | null) => {
  const written = new Map<string, string | null>();
  return {
    getItem: (key: string) => (written.has(key) ? (written.get(key) ?? null) : read(key)),
    setItem: (key: string, value: string) => void written.set(key, value),
    removeItem: (key: string) => void written.set(key, null),
  };
};

const fetchJson = async (url: string) =>
  (await desktopBridge()?.fetchJson(url)) ?? { ok: false as const, error: '' };

/** A chapter whose full movie is gone opens as the only one of a new movie. */
const openLoneChapter = async (
  job: CloudJob,
  chapter: ChapterRef,
  still: StillCurrent,
): Promise<void> => {
  const storage = stage(() => null);
  const keys = { flowKey: 'flow', projectsKey: 'projects', boardLayoutKey: 'board' };
  const { action } = await prepareBoardResume({ job, keys, storage, getJob, fetchJson });
  if (!still()) return;
  const flow = readStored<StoredFlow>(storage, keys.flowKey);
  if (action !== 'restored-from-cloud' || !flow) throw new Error(action);
  const { id, name } = chapter;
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

const resumeChapter = async (
  job: CloudJob,
  listed: ChapterRef,
  still: StillCurrent,
): Promise<void> => {
  await refreshProjects();
  if (!still()) return;
  const chapter = chapterOfFullMovie(job, useProjectsAndJobs.getState().projects);
  const parent = chapter?.projectId ?? job.settings.fullMovieChapter?.parentProjectId;
  if (parent) await openProject(parent, { chapterId: chapter?.id ?? listed.id, job });
  else await openLoneChapter(job, chapter ?? listed, still);
};

const REFUSALS: Partial<Record<BoardResume['action'], () => void>> = {
  'fetch-failed': () =>
    tellError(
      "Couldn't reach the cloud to restore this board. Check your connection and try again.",
    ),
  'no-local-copy': () => tell('No local copy of this board on this computer.'),
};

const FROM_CLOUD =
  'Board restored from the cloud. Original files are not on this computer, so tiles may appear dark.';

const loadProjectOf = async (
  job: CloudJob,
  films: ProjectIndexEntry[],
): Promise<ProjectRecord | null> => {
  const entry = savedProjectForJob(films, job);
  return entry && tovixProjectStorage.request({ op: 'load', id: entry.id });
};

const resumeFilm = async (job: CloudJob, still: StillCurrent): Promise<void> => {
  const { flow: open } = useOpenFilm.getState();
  if (open?.film.getState().cloudJobId === job.jobId) {
    // The job's film is open: a reload would give up its upload.
    open.steps.show('grid');
    return showProduct('highlights');
  }
  await open?.project.saveMeanwhile();
  const { userScopedKey } = createFilmKeys(tovixProjectStorage, getUserId);
  const keys = {
    flowKey: userScopedKey(FLOW_KEY),
    projectsKey: userScopedKey(PROJECTS_KEY),
    boardLayoutKey: userScopedKey(BOARD_LAYOUT_KEY),
  };
  const films = tovixProjectStorage.available
    ? await tovixProjectStorage.request({ op: 'list' })
    : [];
  const project = await loadProjectOf(job, films);
  const stored = new Map<string, string | null>();
  // With a film open, what is stored there is that film.
  if (!open)
    for (const key of [keys.flowKey, keys.boardLayoutKey])
      stored.set(key, await tovixProjectStorage.readItem(key));
  const storage = stage((key) => stored.get(key) ?? null);
  // To take in a large film is a task of its own, and so is each of the next steps.
  await pause(0);
  const { action } = await prepareBoardResume({
    job,
    keys,
    storage,
    getJob,
    fetchJson,
    getSnapshot: () => project,
    films,
  });
  await pause(0);
  if (!still()) return;
  const refuse = REFUSALS[action];
  if (refuse) return refuse();
  const film = {
    flow: readStored<StoredFlow>(storage, keys.flowKey) ?? {},
    boardLayout: readStored(storage, keys.boardLayoutKey),
    poolSections: project?.poolSections,
  };
  await showFilm(film, {
    still,
    notice: action === 'restored-from-cloud' ? FROM_CLOUD : undefined,
  });
};

const resumeMediaPool = async (job: CloudJob, still: StillCurrent): Promise<void> => {
  await refreshProjects();
  if (!still()) return;
  const own = projectOfJob(useProjectsAndJobs.getState().projects, job);
  if (own) {
    const isOpen = await openProject(own.id);
    const isEarlier = !own.type && own.cloudJobId !== job.jobId && own.madeFilms?.[job.jobId];
    if (isOpen && isEarlier && job.status === 'done') await showEarlierFilm(job);
  } else tell('No local copy of this project. Re-import the source clips to edit it.');
};

export const resumeJob = async (job: CloudJob): Promise<void> => {
  const { projects } = useProjectsAndJobs.getState();
  const chapter = chapterOfFullMovie(job, projects);
  const still = beginOpening(jobProductKind(job, projects));
  try {
    if (chapter) await resumeChapter(job, chapter, still);
    else if (isVeloranJob(job)) await resumeFilm(job, still);
    else await resumeMediaPool(job, still);
  } catch (error) {
    console.error('[project-resume]', error);
    const what = chapter ? "Couldn't open this chapter." : 'Could not open the project.';
    if (still()) tellError(`${what} Please try again.`);
  } finally {
    endOpening(still);
  }
};
