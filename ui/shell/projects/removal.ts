import type { MouseEvent } from 'react';
import { isFullMovie } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { leaveRunOf } from '../../mediapool/generate.ts';
import { closeMediaPool, useMediaPool } from '../../mediapool/project.ts';
import { deleteJobs } from '../../projects/jobs/job-actions.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { projectIdOfJob } from '../../projects/library/flow-copies.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';
import { getUserId } from '../../service/session.ts';
import { localReels } from '../local-reels.ts';
import { remountFilm, replaceFilm, useOpenFilm } from '../open-film.ts';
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
  remountFilm('new');
  return cloudJobId ?? null;
};

const removeFilm = (id: string, jobIds: string[]): boolean => {
  tovixProjectStorage.deleteProject(id);
  // A film that was on its way when it was closed became a project of its own.
  const apart = new Set(jobIds.map(projectIdOfJob));
  for (const film of tovixProjectStorage.listProjects())
    if (apart.has(film.id) || jobIds.includes(film.cloudJobId ?? ''))
      tovixProjectStorage.deleteProject(film.id);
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

const removeGoods = async ({ projectId: id, jobs }: Goods, audit?: AuditInfo): Promise<boolean> => {
  const listed = jobs.map(({ jobId }) => jobId);
  if (id === null) return deleteJobs(listed, audit);
  const isFilm = filmOf(id) !== undefined;
  const underway = isFilm ? closeFilm(id) : leaveRunOf(id);
  if (underway === false) return false;
  hide(id);
  // The newest, whose film the project shows, stays longest: the service may refuse.
  const jobIds = [...new Set([...listed.toReversed(), ...(underway ? [underway] : [])])];
  if (!(await deleteJobs(jobIds, audit))) return false;
  return isFilm ? removeFilm(id, jobIds) : removeProject(id);
};

const removeAndList = async (goods: Goods, audit?: AuditInfo): Promise<boolean> => {
  try {
    return await removeGoods(goods, audit);
  } catch {
    // The storage told the user.
    return false;
  } finally {
    await Promise.all([refreshFilms(), refreshProjects()]);
  }
};

/** Names what goes with a film before it goes. */
const ask = (message: string) =>
  askUser({ danger: true, title: 'Delete project?', message, confirmLabel: 'Delete' });

/** What a row shows: a project of this computer, or a job of the service. */
export type Doomed = { name: string } & ({ projectId: string } | { job: CloudJob });

/** While the service is away nobody lists a project's jobs, which would bring it back. */
const isOutOfReach = (doomed: Doomed): boolean =>
  useProjectsAndJobs.getState().areJobsUnheard &&
  ('job' in doomed || tellsOfJob(doomed.projectId, listsNow()));

/** Asks first, but for a draft that is empty. */
export const removeWedding = async (doomed: Doomed): Promise<void> => {
  await refreshFilms();
  if (isOutOfReach(doomed)) {
    const name = doomed.name || 'Untitled';
    const message = `The Tovix service can’t be reached: “${name}” can’t be deleted now.`;
    addToast({ message, type: 'error' });
    return;
  }
  const goods =
    'job' in doomed
      ? goodsOfJob(doomed.job, listsNow())
      : goodsOfProject(doomed.projectId, listsNow());
  const { isEmpty, ...contents } = await contentsOf(goods);
  const isDraft = isEmpty && goods.jobs.length === 0;
  const consent = isDraft ? null : await ask(removalQuestion(doomed.name, goods, contents));
  if (consent?.isYes === false) return;
  if (!(await removeAndList(goods, consent ? auditOf(consent.click) : undefined))) return;
  if (!isDraft) addToast({ message: 'Project removed' });
};
