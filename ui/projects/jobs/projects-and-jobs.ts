import { create } from 'zustand';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { type CloudJob, listJobs } from '../../service/jobs.ts';
import { getUserId, useSession } from '../../service/session.ts';
import {
  readProjectsSnapshot,
  upsertSnapshotProject,
  withNewerProjects,
  writeProjectsSnapshot,
} from '../storage/projects-snapshot.ts';

/** The projects of this computer and the cloud jobs of the account, kept current for all screens. */

interface Lists {
  projects: LegacyProject[];
  jobs: CloudJob[];
  projectsLoaded: boolean;
  jobsLoaded: boolean;
  /** The service did not answer when it was asked last: it may have more jobs. */
  areJobsUnheard: boolean;
}

const JOBS_EVERY = 15_000;

const nothing: Lists = {
  projects: [],
  jobs: [],
  projectsLoaded: false,
  jobsLoaded: false,
  areJobsUnheard: false,
};

export const useProjectsAndJobs = create<Lists>(() => nothing);

/** A failure, or an answer for an account that signed out meanwhile, leaves the list as it is. */
const refresh = async <Item>(
  load: () => Promise<Item[]> | undefined,
  taken: (list: Item[] | null) => Partial<Lists>,
): Promise<void> => {
  const owner = getUserId();
  const list = await load()?.catch(() => null);
  if (owner && getUserId() === owner)
    useProjectsAndJobs.setState(taken(Array.isArray(list) ? list : null));
};

const readProjects = (take: (read: LegacyProject[]) => LegacyProject[]): Promise<void> =>
  refresh(
    () => desktopBridge()?.listProjects(),
    (read) => ({ projectsLoaded: true, ...(read && { projects: take(read) }) }),
  );

export const refreshProjects = (): Promise<void> =>
  // A project that is written at that moment is known better than the disk tells.
  readProjects((read) => withNewerProjects(read, useProjectsAndJobs.getState().projects));

/** Whatever could not be written is listed as the disk has it. */
export const revertProjects = (): Promise<void> => readProjects((read) => read);

/** A project that was just saved is listed as it is now. */
export const listProject = (saved: LegacyProject): void =>
  useProjectsAndJobs.setState(({ projects }) => ({
    projects: upsertSnapshotProject(projects, saved),
  }));

/** Rises with each question for the jobs, and with each change that is shown before the answer. */
let latest = 0;
/** What the list shows now: answers that were asked for before it are out of date. */
let shown = 0;
/** The last change: a question from before it has to be asked again. */
let changed = 0;

type Change = (jobs: CloudJob[]) => CloudJob[];

/** Shows at once what the service is told. */
export const changeJobs = (change: Change): void => {
  changed = ++latest;
  shown = changed;
  useProjectsAndJobs.setState(({ jobs }) => ({ jobs: change(jobs) }));
};

/** What the service is being told: the lists that it sends meanwhile may not know it. */
const untold = new Set<Change>();

/** Shows it at once, and in each list that comes before the returned function is called. */
export const holdJobs = (change: Change): (() => void) => {
  untold.add(change);
  changeJobs(change);
  return () => untold.delete(change);
};

/** A job that the list may not know yet. */
export const listJob = (job: CloudJob): void =>
  changeJobs((jobs) => (jobs.some(({ jobId }) => jobId === job.jobId) ? jobs : [job, ...jobs]));

export const refreshJobs = async (): Promise<void> => {
  const asked = ++latest;
  await refresh(listJobs, (jobs) => {
    const answered = { jobsLoaded: true, areJobsUnheard: !jobs };
    if (!jobs || asked < shown) return answered;
    shown = asked;
    return { ...answered, jobs: [...untold].reduce((list, change) => change(list), jobs) };
  });
  if (asked < changed) await refreshJobs();
};

/** A job that was just handed over; the service may not list it yet. */
export const listQueued = ({
  jobId,
  name,
  settings = {},
}: Pick<CloudJob, 'jobId' | 'name'> & Partial<CloudJob>): void => {
  listJob({
    ...{ jobId, name, settings, status: 'queued', createdAt: new Date().toISOString() },
    ...{ uploads: [], uploadsComplete: true },
  });
  void refreshJobs();
};

/** Only a page that is left needs them; writing them at every refresh would cost it each time. */
const rememberLists = (): void => {
  const { projects, jobs, projectsLoaded, jobsLoaded } = useProjectsAndJobs.getState();
  if (projectsLoaded && jobsLoaded)
    writeProjectsSnapshot(sessionStorage, getUserId(), projects, jobs);
};

/** Shows the lists as they last were and follows them until the returned function is called. */
export const followProjectsAndJobs = (): (() => void) => {
  const last = readProjectsSnapshot(sessionStorage, getUserId());
  if (last) {
    const { projects, jobs } = last;
    useProjectsAndJobs.setState({
      projects,
      jobs,
      projectsLoaded: true,
      jobsLoaded: true,
    });
  }
  window.addEventListener('pagehide', rememberLists);
  const stopHearing = desktopBridge()?.onProjectsChanged(refreshProjects);
  const timer = setInterval(refreshJobs, JOBS_EVERY);
  refreshProjects();
  refreshJobs();
  return () => {
    clearInterval(timer);
    stopHearing?.();
    window.removeEventListener('pagehide', rememberLists);
    useProjectsAndJobs.setState(nothing);
  };
};

/** Until then nothing is said to be missing. */
export const useAreListsLoading = (): boolean =>
  useProjectsAndJobs(({ projectsLoaded, jobsLoaded }) => !projectsLoaded || !jobsLoaded);

const SERVICE_UNHEARD =
  'The Tovix service can’t be reached now. What only it has shows once it answers.';
const SIGN_IN_EXPIRED =
  'Your sign-in has expired. What only the service has shows once you log in.';

/** In place of an empty list's hint while that may not be the whole truth. */
export const useUnheardHint = (): string | null => {
  const isUnheard = useProjectsAndJobs((lists) => lists.areJobsUnheard);
  const hasExpired = useSession((session) => session.hasExpired);
  if (!isUnheard) return null;
  return hasExpired ? SIGN_IN_EXPIRED : SERVICE_UNHEARD;
};

/** Beside what a list shows already: why it may not be all. */
export const useMoreToComeHint = (): string | null => {
  const isLoading = useAreListsLoading();
  const unheard = useUnheardHint();
  return isLoading ? 'Loading…' : unheard;
};
