import { mapTexts } from '../../common/map-texts.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { savedAfter } from '../../common/projects/times.ts';
import { desktopBridge } from '../bridge.ts';
import {
  listProject,
  revertProjects,
  useProjectsAndJobs,
} from '../projects/jobs/projects-and-jobs.ts';
import { createSaveTimer } from '../shared/save-timer.ts';
import { changeFilm, type MediaPool, noteOpenProject, useMediaPool } from './project.ts';
import { projectIdFromClips, projectNameFromClips } from './project-names.ts';

/** The one place that writes media-pool projects. */

const apart = (id: string): string => `${id}_${crypto.randomUUID()}`;

const storedProject = (id: string): LegacyProject | undefined =>
  useProjectsAndJobs.getState().projects.find((project) => project.id === id);

export const hasFailed = (id: string): boolean =>
  Boolean((storedProject(id) as MediaPoolProject | undefined)?.failure);

/** What a project is made of as it is by now, whichever is open. */
export const poolOf = (id: string): MediaPoolProject => {
  const { id: open, film } = useMediaPool.getState();
  return open === id ? film : ((storedProject(id) ?? {}) as MediaPoolProject);
};

/** False when it could not be written. */
const write = async (id: string, record: LegacyProject): Promise<boolean> => {
  // Whoever writes next must know what this one wrote.
  listProject({ ...record, id });
  const isSaved = await desktopBridge()
    ?.saveProject(id, record)
    .catch(() => false);
  if (!isSaved) await revertProjects();
  return Boolean(isSaved);
};

/** A folder's first film is known by it; one more gets an id of its own, and takes nobody's place. */
export const idOf = ({ id, film }: MediaPool): string => {
  if (id) return id;
  const folderId = projectIdFromClips(film.mpClips);
  return storedProject(folderId) ? apart(folderId) : folderId;
};

/** The user may have renamed it in the list. */
export const nameOf = (project: MediaPool): string =>
  storedProject(idOf(project))?.name || projectNameFromClips(project.film.mpClips);

const recordOf = (project: MediaPool, id: string): LegacyProject => {
  const { film, outputPath } = project;
  const { id: _, ...stored } = storedProject(id) ?? {};
  return {
    ...stored,
    name: stored.name || projectNameFromClips(film.mpClips),
    createdAt: stored.createdAt ?? Date.now(),
    savedAt: savedAfter(stored.savedAt),
    // The disk keeps the last film as well.
    outputPath: outputPath || stored.outputPath,
    cloudJobId: project.cloudJobId ?? stored.cloudJobId,
    ...film,
  };
};

const save = (project: MediaPool, id: string): Promise<boolean> => write(id, recordOf(project, id));

const saveOpen = async (): Promise<boolean> => {
  const project = useMediaPool.getState();
  if (project.film.mpClips.length === 0) return true;
  if (project.id) return save(project, project.id);
  const id = idOf(project);
  useMediaPool.setState({ id });
  if (await save(project, id)) return true;
  // Another account of this computer may have a film of the same folder.
  const ownId = apart(id);
  if (useMediaPool.getState().id === id) useMediaPool.setState({ id: ownId });
  return save(project, ownId);
};

/** Answers false when the open project is not on the disk afterwards; then it is tried again. */
export const saveMediaPool = async (): Promise<boolean> => {
  timer.noteWrite();
  const isStillOpen = noteOpenProject();
  if (await saveOpen()) return true;
  window.dispatchEvent(new Event('tovix-project-save-error'));
  if (isStillOpen()) timer.retry();
  return false;
};

const timer = createSaveTimer(saveMediaPool);

/** For an account that is being left. */
export const saveWaitingChanges = (): void => {
  if (timer.isWaiting()) void saveMediaPool();
};

/** For a page that is being left: it does not hear an answer any more. */
const saveLastChanges = (): void => {
  if (!timer.isWaiting()) return;
  const project = useMediaPool.getState();
  const saveNow = (id: string) =>
    desktopBridge()?.saveProjectSync(id, recordOf(project, id)) || project.id;
  const id = idOf(project);
  if (!saveNow(id)) saveNow(apart(id));
};

/** Saves the open project while it is worked on, and at once when another is opened. */
export const followMediaPool = (): (() => void) => {
  const stop = useMediaPool.subscribe((project, before) => {
    const { film, id } = project;
    if (film === before.film) return;
    // A project that was given up leaves nothing open.
    if (timer.isWaiting() && id && id !== before.id) void save(before, idOf(before));
    if (id !== before.id || film.mpClips.length === 0) timer.drop();
    if (film.mpClips.length > 0) timer.change();
  });
  window.addEventListener('beforeunload', saveLastChanges);
  return () => {
    stop();
    window.removeEventListener('beforeunload', saveLastChanges);
    timer.drop();
    useMediaPool.setState(useMediaPool.getInitialState());
  };
};

/** Notes a film, or the job that makes it, with its project, whichever is open. */
export const keepFilm = async (
  id: string,
  film: Pick<
    MediaPoolProject,
    'cloudJobId' | 'outputPath' | 'awaitedJobId' | 'failure' | 'madeFilms'
  >,
): Promise<void> => {
  const { awaitedJobId: _job, failure: _why, madeFilms: made, ...shown } = film;
  const open = useMediaPool.getState();
  const isOpen = open.id === id;
  const stored = storedProject(id) as MediaPoolProject | undefined;
  const madeFilms = { ...(isOpen ? open.film.madeFilms : stored?.madeFilms), ...made };
  if (isOpen) useMediaPool.setState(shown);
  if (isOpen && made) changeFilm({ madeFilms });
  if (!stored) return;
  const { id: _, ...record } = stored;
  await write(id, { ...record, ...film, madeFilms, savedAt: savedAfter(record.savedAt) });
};

/** Files of a project lie elsewhere now: all that it calls by their paths follows. */
export const moveFiles = async (id: string, moved: ReadonlyMap<string, string>): Promise<void> => {
  const follow = <Part>(part: Part): Part => mapTexts(part, (text) => moved.get(text) ?? text);
  const open = useMediaPool.getState();
  if (open.id === id) return changeFilm(follow(open.film));
  const stored = storedProject(id);
  if (!stored) return;
  const { id: _, ...record } = stored;
  const next = follow(record);
  if (next !== record) await write(id, { ...next, savedAt: savedAfter(record.savedAt) });
};
