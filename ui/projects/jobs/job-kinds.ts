/*
 * Sorts cloud jobs and this computer's projects under the tabs of the projects list, and finds the
 * full-movie chapter that a job renders. The job's tab is settled by reel marks first, then by
 * full-movie marks, then by whether a chapter can be found for it. That search goes from the
 * surest evidence to the weakest: ids in the job's settings, montages stored in the projects, and
 * finally the job's name. The functions keep no state, so an answer can change as soon as the
 * passed projects do.
 */
import { isFullMovie, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { parseWeddingDate } from '../library/wedding-date.ts';
import { chaptersOf, montageOf, parentOf } from './chapters.ts';

/** The tabs of the projects list. */
export type ProductKind = 'highlights' | 'full-movie' | 'reels';

export interface ChapterRef {
  id: string;
  name?: string;
  /** Absent when the full movie is not on this computer. */
  projectId?: string;
}

/**
 * One mark is enough, so a job without settings still counts when its resultUrl contains
 * “hupa_cut”. The empty defaults let the patterns run on jobs that have no URLs yet.
 */
export const isFullMovieJob = ({
  settings,
  edlUrl,
  syncUrl,
  resultUrl = '',
  timelineUrl = '',
}: CloudJob): boolean =>
  settings?.mode === 'zaze' ||
  Boolean(edlUrl || syncUrl) ||
  /(?:zaze|hupa|ceremony)_cut/.test(resultUrl) ||
  /(?:zaze|hupa|ceremony)_/.test(timelineUrl);

export const isReelJob = ({ settings }: CloudJob): boolean => settings?.mode === 'reel';

/** A reel has a project's id too, but no board that could be opened. */
export const isVeloranJob = (job: CloudJob): boolean => {
  const { settings, name } = job;
  return (
    settings?.mode === 'veloran' ||
    (Boolean(settings?.clientProjectId) && !isReelJob(job)) ||
    Array.isArray(settings?.veloranSections) ||
    Boolean(name?.endsWith('· Veloran'))
  );
};

const chapterWithJob = ({ jobId, settings }: CloudJob, projects: LegacyProject[]) => {
  const clientProjectId = settings?.clientProjectId;
  for (const movie of projects.filter(isFullMovie)) {
    const chapter = chaptersOf(movie).find((candidate) => {
      const montage = montageOf(candidate);
      if (!montage) return false;
      // A montage that knows its job is matched by that alone: one with job “j1” refuses job “j2”
      // even if both share a project id. The Boolean guard keeps two absent project ids from
      // passing as equal.
      return montage.cloudJobId
        ? montage.cloudJobId === jobId
        : Boolean(clientProjectId) && montage.projectId === clientProjectId;
    });
    if (chapter) return { id: chapter.id, name: chapter.name, projectId: movie.id };
  }
  return null;
};

/** Jobs of the first versions tell their chapter only by their name. */
const chapterByName = (name: string): ChapterRef | null => {
  // “D · Outro · Veloran” gives the date “D” and the label “Outro”; a name of another shape leaves
  // the date undefined and the label empty.
  const [, date, label = ''] =
    /^(.+?)\s*·\s*(intro|outro)(?:\s*· Veloran)?$/i.exec(name?.trim() ?? '') ?? [];
  if (!parseWeddingDate(date)) return null;
  return /intro/i.test(label) ? { id: 'opening', name: 'Intro' } : { id: 'closing', name: 'Outro' };
};

export const chapterOfFullMovie = (
  job: CloudJob | null | undefined,
  projects: LegacyProject[],
): ChapterRef | null => {
  if (!job || isFullMovieJob(job) || isReelJob(job)) return null;
  const { id, name } = job.settings?.fullMovieChapter ?? {};
  const parent = projects.filter(isFullMovie).find((movie) => movie.id === parentOf(job));
  if (id && parent?.id) return { id, name, projectId: parent.id };
  // Without the parent movie among the projects, a montage match goes before the job's own id and
  // name, because it can supply a projectId and they cannot.
  return (
    chapterWithJob(job, projects) ?? (id && name ? { id, name } : null) ?? chapterByName(job.name)
  );
};

export const jobProductKind = (job: CloudJob, projects: LegacyProject[]): ProductKind => {
  // Has to come first: a reel whose URLs carry a full-movie mark would otherwise land under full
  // movies.
  if (isReelJob(job) || job.name === 'Reel') return 'reels';
  return isFullMovieJob(job) || chapterOfFullMovie(job, projects) ? 'full-movie' : 'highlights';
};

export const localProjectKind = ({ type }: LegacyProject): ProductKind => {
  if (type === 'reel') return 'reels';
  return type === 'zaze' ? 'full-movie' : 'highlights';
};
