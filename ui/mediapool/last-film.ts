import { useEffect, useState } from 'react';
import type { MadeFilm } from '../../common/films/made-film.ts';
import type { WrittenFilm } from '../../common/films/written-film.ts';
import { desktopBridge } from '../bridge.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { hdOutputFor } from '../projects/results/hd-render.ts';
import { type CloudJob, getJob } from '../service/jobs.ts';
import { isWebAddress, localFilmOf } from '../shared/local-film.ts';
import { madeFilmOf } from './made-films.ts';
import { type MediaPool, noteOpenProject, useMediaPool } from './project.ts';
import { nameOf } from './saving.ts';

/** The film of the open project that is on screen: its last one, or the one that was asked for. */

const filmOnScreen = ({ earlierFilm, cloudJobId, outputPath }: MediaPool) =>
  earlierFilm ?? { jobId: cloudJobId, path: outputPath };

export const useFilmJob = (): CloudJob | null => {
  const filmJobId = useMediaPool((project) => filmOnScreen(project).jobId);
  return useProjectsAndJobs(({ jobs }) => jobs.find(({ jobId }) => jobId === filmJobId) ?? null);
};

/** As its project remembers it; null where it is at the service only. */
export const localFilmOnScreen = (project: MediaPool): WrittenFilm | null => {
  const { jobId: cloudJobId, path: outputPath } = filmOnScreen(project);
  const { id, film } = project;
  return localFilmOf({ id: id ?? undefined, cloudJobId, outputPath, madeFilms: film.madeFilms });
};

/** Whether the film on screen has left its place on this computer. */
const useIsGone = (path: string | null): boolean => {
  const [gone, setGone] = useState<string | null>(null);
  useEffect(() => {
    const film = localFilmOnScreen(useMediaPool.getState());
    if (!film || film.path !== path) return;
    let isWanted = true;
    desktopBridge()
      ?.isFilmThere(film)
      .then((isThere) => isWanted && setGone(isThere ? null : path))
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [path]);
  return path !== null && gone === path;
};

/** Where the film is; the service's stored address would soon lead nowhere. */
export const useLastFilm = (): string | null => {
  const path = useMediaPool((project) => filmOnScreen(project).path);
  const job = useFilmJob();
  const isGone = useIsGone(path);
  return !path || isGone || isWebAddress(path) ? (job?.resultUrl ?? path) : path;
};

export const madeFilmOnScreen = (project: MediaPool, job: CloudJob | null): MadeFilm => {
  const jobId = filmOnScreen(project).jobId ?? '';
  return madeFilmOf({ jobId, settings: job?.settings ?? {} }, project.film);
};

export const findFilmOnScreen = async () => {
  const project = useMediaPool.getState();
  const { jobId, path } = filmOnScreen(project);
  const listed = useProjectsAndJobs.getState().jobs.find((job) => job.jobId === jobId);
  // Null where the service does not know it any more.
  const job = listed ?? (jobId ? await getJob(jobId).catch(() => null) : null);
  const made = madeFilmOnScreen(project, job);
  return { projectId: project.id, projectName: nameOf(project), jobId, job, path, made };
};

/** Shows a film of the open project that others have followed. */
export const showEarlierFilm = async (job: CloudJob): Promise<void> => {
  const { jobId } = job;
  const isStillOpen = noteOpenProject();
  // Why a later one was not made is told when the project is opened for itself.
  useMediaPool.setState({ earlierFilm: { jobId, path: null }, showsResult: true, error: null });
  const place = await hdOutputFor(jobId, job);
  if (place?.exists && isStillOpen())
    useMediaPool.setState({ earlierFilm: { jobId, path: place.outPath } });
};
