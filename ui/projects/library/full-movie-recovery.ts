/*
 * Rebuilds full movies from the cloud jobs of their chapters and completes saved ones with jobs
 * and stored flows. Jobs point to a movie and a chapter through settings.fullMovieChapter, and
 * their age decides which one counts. storedChapterFlows reads what the storage still holds, and
 * attachChapterJobs takes that together with the movie's jobs, reusing recoverFullMovieProjects to
 * find chapters the saved state lacks. Passed-in states and lists are copied, not changed.
 */
import type { StoredFlow } from '../../../common/films/flow.ts';
import type {
  FullMovieChapter,
  FullMovieProject,
  FullMovieState,
} from '../../../common/projects/full-movie-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { CHAPTER_FLOW_PREFIX } from '../../../common/projects/storage-keys.ts';
import { writeMovie } from '../../../common/projects/stored-movie.ts';
import { timeOf } from '../../../common/projects/times.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { readStoredLater } from '../../shared/stored-json.ts';
import { chaptersOf } from '../jobs/chapters.ts';
import type { ProjectStorage } from '../storage/project-storage.ts';
import { hasPath } from './flow-copies.ts';
import { datedProjectName } from './wedding-date.ts';

/** A full movie must open with every chapter's footage, songs and job even without its own file. */

export type ChapterJob = Pick<CloudJob, 'jobId' | 'createdAt' | 'settings'>;

export interface ChapterFlow {
  flow: StoredFlow;
}

const chapterOf = ({ settings }: ChapterJob) => settings?.fullMovieChapter;

/**
 * Oldest first, in a new array. Jobs of the same time keep their order, so the later one in the
 * list counts as newer.
 */
const byAge = (jobs: ChapterJob[]): ChapterJob[] =>
  jobs.toSorted((a, b) => timeOf(a.createdAt) - timeOf(b.createdAt));

export const chapterJobsOf = <Job extends ChapterJob>(projectId: string, jobs: Job[]): Job[] =>
  jobs.filter((job) => chapterOf(job)?.parentProjectId === projectId);

/**
 * A zaze chapter gets no flow of its own; attachChapterJobs puts its job on the movie instead.
 */
const rebuiltChapter = (job: ChapterJob): FullMovieChapter => {
  const { id = '', name } = chapterOf(job) ?? {};
  if (job.settings.mode === 'zaze') return { id, name, engine: 'zaze' };
  const flow = { projectId: job.settings.clientProjectId, cloudJobId: job.jobId };
  return { id, name, engine: null, flow };
};

/**
 * Expects the jobs oldest first: the first gives the creation and wedding dates.
 */
const rebuiltMovie = (id: string, jobs: ChapterJob[]): FullMovieProject => {
  const [oldest] = jobs;
  const weddingDate = oldest?.settings.weddingDate ?? null;
  // Setting a key again in a Map keeps its place but replaces its value, so chapters stand in the
  // order of their first jobs and carry the data of their newest.
  const chapters = new Map(jobs.map((job) => [chapterOf(job)?.id, rebuiltChapter(job)]));
  return {
    id,
    type: 'zaze',
    recovery: true,
    name: datedProjectName(weddingDate, 'Full movie'),
    createdAt: oldest?.createdAt,
    weddingDate,
    zaze: writeMovie({ chapters: [...chapters.values()] }),
  };
};

/** Full movies that only their cloud jobs still know. */
export const recoverFullMovieProjects = (
  projects: (Pick<LegacyProject, 'id'> | null)[],
  jobs: ChapterJob[],
): FullMovieProject[] => {
  const known = new Set(projects.map((project) => project?.id));
  const jobsByMovie = new Map<string, ChapterJob[]>();
  for (const job of byAge(jobs)) {
    const { parentProjectId, id, name } = chapterOf(job) ?? {};
    // A job needs its movie, chapter id and chapter name to be of use, and a movie already in the
    // list is left alone.
    if (!parentProjectId || !id || !name || known.has(parentProjectId)) continue;
    jobsByMovie.set(parentProjectId, [...(jobsByMovie.get(parentProjectId) ?? []), job]);
  }
  return [...jobsByMovie].map(([id, chapterJobs]) => rebuiltMovie(id, chapterJobs));
};

export interface RecoveryContext {
  saved?: (Partial<FullMovieState> & { cloudJobId?: string | null }) | null;
  jobs?: ChapterJob[] | null;
  requestedJob?: { jobId?: string | null } | null;
}

/**
 * A job may be named by the job list, the requested job, the saved movie or one of its chapters. A
 * chapter's intro is looked at only when it has no flow.
 */
const namesCloudJob = ({ saved, jobs, requestedJob }: RecoveryContext): boolean =>
  Boolean(jobs?.length || requestedJob?.jobId || saved?.cloudJobId) ||
  (saved?.chapters ?? []).some(({ flow, intro, multicam }) =>
    Boolean((flow ?? intro)?.cloudJobId || multicam?.cloudJobId),
  );

export const storedChapterFlows = async (
  storage: Pick<ProjectStorage, 'keys' | 'readItem'>,
  context?: RecoveryContext | null,
): Promise<ChapterFlow[]> => {
  // No context at all means read everything; a context without any job spares the storage.
  if (context && !namesCloudJob(context)) return [];
  // One failed read empties the whole result, so the caller gets no flows instead of an error.
  try {
    const keys = storage.keys().filter((key) => key.startsWith(CHAPTER_FLOW_PREFIX));
    const flows = await Promise.all(keys.map((key) => readStoredLater<StoredFlow>(storage, key)));
    return flows.filter((flow) => flow !== null).map((flow) => ({ flow }));
  } catch {
    return [];
  }
};

/** Completes a chapter's own flow with what was stored of the same job. */
const completedFlow = (
  own: StoredFlow,
  cloudJobId: string,
  clientProjectId: string | undefined,
  stored: StoredFlow[],
): StoredFlow => {
  // A stored flow that names a job must name this one. The project id decides only for flows
  // without a job, and the check on clientProjectId keeps two missing ids from counting as a
  // match.
  const candidates = stored.filter((flow) =>
    flow.cloudJobId
      ? flow.cloudJobId === cloudJobId
      : Boolean(clientProjectId) && flow.projectId === clientProjectId,
  );
  const withFiles = candidates.filter(({ files }) => hasPath(files));
  const withSongs = candidates.filter(({ songs }) => hasPath(songs));
  // Prefers a flow with both files and songs, then one with files, then any candidate, so that as
  // much as possible comes from a single flow.
  const base = withFiles.find(({ songs }) => hasPath(songs)) ?? withFiles[0] ?? candidates[0];
  // The chapter's own fields override the base, even with files that have no paths. The next two
  // lines repair that for files and songs separately.
  const flow: StoredFlow = { ...base, ...own, cloudJobId };
  if (!hasPath(own.files) && withFiles[0]) flow.files = withFiles[0].files;
  if (!hasPath(own.songs) && withSongs[0]) flow.songs = withSongs[0].songs;
  return flow;
};

/** Gives every chapter its newest cloud job, and montage chapters the footage stored with it. */
export const attachChapterJobs = (
  saved: FullMovieState,
  chapterJobs: ChapterJob[],
  storedFlows: ChapterFlow[],
): FullMovieState => {
  const chapters = [...(saved.chapters ?? [])];
  // The jobs should be of one movie. If they name several, no chapters are added, since it is
  // unclear which movie is meant.
  const [movie, ...others] = recoverFullMovieProjects([], chapterJobs);
  const present = new Set(chapters.map(({ id }) => id));
  if (movie && others.length === 0)
    chapters.push(...chaptersOf(movie).filter(({ id }) => !present.has(id)));
  const stored = storedFlows.map(({ flow }) => flow);
  // Set while the chapters are mapped below, so it is complete only after that.
  let cloudJobId = saved.cloudJobId;

  const attached = chapters.map((chapter): FullMovieChapter => {
    const newest = byAge(chapterJobs.filter((job) => chapterOf(job)?.id === chapter.id)).at(-1);
    if (!newest || chapter.engine === 'live') return chapter;
    if (chapter.engine === 'zaze') {
      // A job already saved stays. Otherwise the first zaze chapter that has a job provides it.
      cloudJobId ||= newest.jobId;
      return chapter;
    }
    if (chapter.engine === 'multicam' || chapter.engine === 'party') {
      const multicam = {
        ...chapter.multicam,
        cloudJobId: chapter.multicam?.cloudJobId || newest.jobId,
      };
      return { ...chapter, multicam };
    }
    const own = chapter.flow ?? chapter.intro ?? {};
    // A job the chapter already names wins over the newest, so the footage looked up belongs to
    // that job. If it is not in the list, stored flows can match by job id alone.
    const jobId = own.cloudJobId || newest.jobId;
    const job = chapterJobs.find((candidate) => candidate.jobId === jobId);
    const flow = completedFlow(own, jobId, job?.settings.clientProjectId, stored);
    return { ...chapter, flow };
  });
  return { ...saved, chapters: attached, ...(cloudJobId && { cloudJobId }) };
};
