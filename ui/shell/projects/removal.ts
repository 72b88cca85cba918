import type { MouseEvent } from 'react';
import { NO_BOARD } from '../../../common/films/film-board.ts';
import type { StoredFlow } from '../../../common/films/flow.ts';
import { isFullMovie } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { createFilmKeys, deleteFilm, scriptKey } from '../../film/keys.ts';
import { addToast, dismissToast } from '../../kit/toasts.tsx';
import { leaveRunOf } from '../../mediapool/generate.ts';
import { closeMediaPool, useMediaPool } from '../../mediapool/project.ts';
import { keepFilm } from '../../mediapool/saving.ts';
import { type Deletion, deleteJobs } from '../../projects/jobs/job-actions.ts';
import {
  refreshJobs,
  refreshProjects,
  useProjectsAndJobs,
} from '../../projects/jobs/projects-and-jobs.ts';
import { hdOutputFor } from '../../projects/results/hd-render.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';
import { getUserId, useSession } from '../../service/session.ts';
import { localReels } from '../local-reels.ts';
import { replaceFilm, useOpenFilm } from '../open-film.ts';
import { earlierFilm } from '../opening/film-of-job.ts';
import { fullMovieStatusSummary } from '../projects-list/movie-status.ts';
import {
  type Goods,
  goodsOfJob,
  goodsOfProject,
  isEmptyProject,
  removalQuestion,
  tellsOfJob,
} from '../projects-list/what-goes.ts';
import { askUser } from '../question.tsx';
import { forgetMovie } from '../shown-movie.ts';
import { changeFilms, refreshFilms, useSavedFilms } from './saved-films.ts';

/** The one way in which a film goes, with its rounds and its jobs, here and at the service. */

/** The service notes how a deletion came about. */
const auditOf = (click: MouseEvent | undefined): AuditInfo => ({
  origin: 'delete_confirmation_button',
  eventTrusted: click?.isTrusted === true,
  reasonCode: 'customer_confirmed_delete',
});

const listsNow = () => {
  const { projects, jobs } = useProjectsAndJobs.getState();
  return { films: useSavedFilms.getState().films, projects, jobs };
};

const filmOf = (id: string) => listsNow().films.find((film) => film.id === id);
const projectOf = (id: string) => listsNow().projects.find((project) => project.id === id);

interface Contents {
  isEmpty: boolean;
  rounds?: number;
  chapters?: number;
}

const contentsOfFilm = async (id: string): Promise<Contents> => {
  const film = await tovixProjectStorage.request({ op: 'load', id }).catch(() => null);
  const { files, songs, review, cloudJobId, drafts } = film?.flow ?? {};
  const hasContent = files?.length || songs?.length || review || cloudJobId;
  return { isEmpty: film !== null && !hasContent, rounds: drafts?.length };
};

const contentsOf = async ({ projectId, jobs }: Goods): Promise<Contents> => {
  if (projectId === null) return { isEmpty: false };
  if (filmOf(projectId)) return contentsOfFilm(projectId);
  const project = projectOf(projectId);
  if (!project) return { isEmpty: false };
  return {
    isEmpty: isEmptyProject(project),
    chapters: isFullMovie(project) ? fullMovieStatusSummary(project, jobs).count : 0,
  };
};

/** What is open, or is made, of a removed project would bring it back with the next save. */
const forget = (id: string): void => {
  if (useMediaPool.getState().id === id) closeMediaPool();
  forgetMovie(id);
  localReels.forget(id);
};

/** Not listed any more, whatever still has to be removed. */
const hide = (id: string): void => {
  const isOther = (project: { id?: string }) => project.id !== id;
  changeFilms((films) => films.filter(isOther));
  useProjectsAndJobs.setState(({ projects }) => ({ projects: projects.filter(isOther) }));
};

/**
 * The next save of an open film would bring it back. False: it could not be saved for the last time.
 * Else its job, which the list may not know yet.
 */
const closeFilm = (id: string): string | null | false => {
  const { projectId, cloudJobId } = useOpenFilm.getState().flow?.film.getState() ?? {};
  if (projectId !== id) return null;
  if (!replaceFilm(null)) return false;
  return cloudJobId ?? null;
};

const removeFilm = (id: string, jobIds: string[]): boolean => {
  const keys = createFilmKeys(tovixProjectStorage, getUserId);
  deleteFilm(tovixProjectStorage, keys, id);
  // A film that was on its way when it was closed became a project of its own.
  for (const film of tovixProjectStorage.listProjects())
    if (jobIds.includes(film.cloudJobId ?? '')) deleteFilm(tovixProjectStorage, keys, film.id);
  return true;
};

const removeProject = async (id: string): Promise<boolean> => {
  forget(id);
  const isRemoved = await desktopBridge()
    ?.deleteProject(id)
    .catch(() => false);
  // The movie's own screen keeps a copy of it.
  if (tovixProjectStorage.available)
    tovixProjectStorage.removeItem(`tovix.veloran.fullMovie.${id}.${getUserId()}`);
  await refreshProjects();
  // Another window, or the first half of a double-click, may have been faster.
  if (isRemoved || !projectOf(id)) return true;
  addToast({ message: 'Delete failed', type: 'error' });
  return false;
};

const filmOnItsWay = (flow: StoredFlow, cloudJobId: string): StoredFlow => ({
  ...{ ...flow, ...NO_BOARD, cloudJobId },
  generateState: 'running',
  earlierFilm: undefined,
});

/**
 * Its next film comes back whole, with all that it was made of. One that is still made, or cannot be had now,
 * has what the project is set up with: that it was asked for with last.
 */
const showNextFilm = async (id: string, next: CloudJob): Promise<void> => {
  const before = await tovixProjectStorage.request({ op: 'load', id });
  const isMade = before !== null && next.status === 'done';
  const film = isMade ? await earlierFilm(before, next).catch(() => null) : null;
  // The service takes its time: its user may have renamed the project, or signed out.
  const project = await tovixProjectStorage.request({ op: 'load', id });
  if (!project) return;
  const flow = film?.flow ?? filmOnItsWay(project.flow, next.jobId);
  tovixProjectStorage.saveProjects([
    { ...project, hasBoard: film !== null, flow: { ...flow, projectId: id } },
  ]);
  // The film itself tells what it opens with: this was the removed one's.
  const { userScopedKey } = createFilmKeys(tovixProjectStorage, getUserId);
  if (film) tovixProjectStorage.removeItem(userScopedKey(scriptKey(id)));
  // It may be the one that is being made there, of other songs by now.
  const { flow: open } = useOpenFilm.getState();
  if (open?.project.isOf(id)) open.project.save();
};

const showNextPoolFilm = async (id: string, next: CloudJob): Promise<void> => {
  const { jobId, status, resultUrl = null } = next;
  const place = status === 'done' ? await hdOutputFor(jobId, next) : null;
  const outputPath = place?.exists ? place.outPath : resultUrl;
  await keepFilm(id, { cloudJobId: jobId, outputPath });
};

/** One film of several: its project goes on with the next of them. */
const removeFilmOf = async (id: string, film: CloudJob, next: CloudJob, deletion: Deletion) => {
  const { jobId } = film;
  const isHighlights = filmOf(id) !== undefined;
  const isOpen = useOpenFilm.getState().flow?.film.getState().cloudJobId === jobId;
  if (isHighlights && isOpen && closeFilm(id) === false) return false;
  if (!(await deleteJobs([jobId], deletion))) return false;
  if (isHighlights) await showNextFilm(id, next);
  else await showNextPoolFilm(id, next);
  return true;
};

const removeGoods = async (goods: Goods, deletion: Deletion): Promise<boolean> => {
  const { projectId: id, jobs, next, earlierFilms = [] } = goods;
  const listed = jobs.map(({ jobId }) => jobId);
  if (id === null) return deleteJobs(listed, deletion);
  if (next && jobs[0]) return removeFilmOf(id, jobs[0], next, deletion);
  const isFilm = filmOf(id) !== undefined;
  const closed = [isFilm ? closeFilm(id) : leaveRunOf(id), ...earlierFilms.map(closeFilm)];
  if (closed.includes(false)) return false;
  for (const gone of [id, ...earlierFilms]) hide(gone);
  const underway = closed.flatMap((jobId) => jobId || []);
  // The newest, whose film the project shows, stays longest: the service may refuse.
  const jobIds = [...new Set([...listed.toReversed(), ...underway])];
  if (!(await deleteJobs(jobIds, deletion))) return false;
  if (isFilm) return removeFilm(id, jobIds);
  if (!(await removeProject(id))) return false;
  for (const film of earlierFilms) removeFilm(film, underway);
  return true;
};

/** A film that could not be removed is on screen again, unless its user has begun another. */
const reopen = (id: string): void => {
  // Not there yet where the service refused at once.
  const { songs = [], files = [] } = useOpenFilm.getState().flow?.film.getState() ?? {};
  const film = tovixProjectStorage.loadProject(id);
  if (film && songs.length + files.length === 0) replaceFilm(film);
};

const removeAndList = async (goods: Goods, deletion: Deletion): Promise<boolean> => {
  const { projectId: id, earlierFilms = [] } = goods;
  const owner = getUserId();
  const { projectId: open } = useOpenFilm.getState().flow?.film.getState() ?? {};
  const closed = [id, ...earlierFilms].find((gone) => gone === open);
  // The storage told the user what failed.
  const isRemoved = await removeGoods(goods, deletion).catch(() => false);
  if (closed && !isRemoved && getUserId() === owner) reopen(closed);
  await Promise.all([refreshFilms(), refreshProjects()]);
  return isRemoved;
};

/** Names what goes with a film before it goes. */
const ask = (message: string) =>
  askUser({ danger: true, title: 'Delete project?', message, confirmLabel: 'Delete' });

/** What a row shows: a project of this computer, or a job of the service. */
export type Doomed = { name: string } & ({ projectId: string } | { job: CloudJob });

/** Longer than the list may take. */
const WAIT_MS = 60_000;

/** While the service is away nobody lists a project's jobs, which would bring it back. */
const isOutOfReach = (doomed: Doomed): boolean =>
  useProjectsAndJobs.getState().areJobsUnheard &&
  ('job' in doomed || tellsOfJob(doomed.projectId, listsNow()));

/** Until the service has told its films once, nobody knows which of them belong to a project. */
const hearOfJobs = async (name: string, doomed: Doomed): Promise<void> => {
  // One that was away a moment ago may be there again.
  if (useProjectsAndJobs.getState().jobsLoaded && !isOutOfReach(doomed)) return;
  const message = `Asking the Tovix service what belongs to “${name}”…`;
  const notice = addToast({ message, durationMs: WAIT_MS });
  await refreshJobs();
  dismissToast(notice);
};

/** Its page was ended while the footage went up: no film will come of it. */
const isAbandoned = ({ jobId, status }: CloudJob): boolean =>
  status === 'awaiting_upload' && useOpenFilm.getState().flow?.film.getState().cloudJobId !== jobId;

const goodsNow = (doomed: Doomed): Goods => {
  if ('projectId' in doomed) return goodsOfProject(doomed.projectId, listsNow());
  const goods = goodsOfJob(doomed.job, listsNow());
  const { next, projectId } = goods;
  return next && projectId && isAbandoned(next) ? goodsOfProject(projectId, listsNow()) : goods;
};

/** Asks first, but for a draft that is empty. */
export const removeWedding = async (doomed: Doomed): Promise<void> => {
  const name = doomed.name || 'Untitled';
  await Promise.all([refreshFilms(), hearOfJobs(name, doomed)]);
  if (isOutOfReach(doomed)) {
    const message = useSession.getState().hasExpired
      ? `Your sign-in has expired: log in again to delete “${name}”.`
      : `The Tovix service can’t be reached: “${name}” can’t be deleted now.`;
    addToast({ message, type: 'error' });
    return;
  }
  const goods = goodsNow(doomed);
  const { isEmpty, ...contents } = await contentsOf(goods);
  const isDraft = isEmpty && goods.jobs.length === 0;
  const consent = isDraft ? null : await ask(removalQuestion(doomed.name, goods, contents));
  if (consent?.isYes === false) return;
  const audit = consent ? auditOf(consent.click) : undefined;
  if (!(await removeAndList(goods, { name: doomed.name, audit }))) return;
  if (!isDraft) addToast({ message: 'Project removed' });
};
