import { create } from 'zustand';
import type { RunStatus } from '../projects/runs/run-status.ts';
import type { UploadProgress } from '../projects/uploads/upload-progress.ts';
import { useMediaPool } from './project.ts';
import { hasFailed, keepFilm } from './saving.ts';

/** The one media-pool film that is being made, whichever project is open. */
export interface MediaPoolRun {
  status: RunStatus;
  projectId: string | null;
  projectName: string;
  stage: string;
  /** 0 to 100; it falls only once, when the job is queued. */
  progress: number;
  error: string | null;
  /** The job that is watched. */
  jobId: string | null;
  phase: UploadProgress['phase'] | null;
}

const NO_RUN: MediaPoolRun = {
  status: 'idle',
  projectId: null,
  projectName: '',
  stage: '',
  progress: 0,
  error: null,
  jobId: null,
  phase: null,
};

export const INTERRUPTED = 'The upload was interrupted.';

export const useMediaPoolRun = create<MediaPoolRun>(() => NO_RUN);

export const clearRun = (): void => useMediaPoolRun.setState(NO_RUN);

export const isRunning = (): boolean => useMediaPoolRun.getState().status === 'processing';

export const beginRun = (projectId: string, projectName: string): void =>
  useMediaPoolRun.setState({
    ...NO_RUN,
    status: 'processing',
    projectId,
    projectName,
    stage: 'Uploading',
    phase: 'upload',
  });

export const raiseProgress = (to: number, stage: string): void =>
  useMediaPoolRun.setState(({ progress }) => ({ progress: Math.max(progress, to), stage }));

/** The run stays until its project is looked at: it may have ended behind another one. */
export const endRun = (status: 'done' | 'error', error: string | null = null): void =>
  useMediaPoolRun.setState(({ projectId, projectName }) => ({
    ...NO_RUN,
    status,
    projectId,
    projectName,
    error,
  }));

/** Who opens its project after the next run or start hears why, too. */
export const failRun = (error: string): void => {
  const { projectId } = useMediaPoolRun.getState();
  if (projectId) void keepFilm(projectId, { failure: error });
  endRun('error', error);
};

/** Hands an ended run over to its project. */
const takeEndedRun = (): void => {
  const { status, projectId, error } = useMediaPoolRun.getState();
  const { id, outputPath } = useMediaPool.getState();
  if (projectId !== id || (status !== 'done' && status !== 'error')) return;
  clearRun();
  const showsResult = status === 'done' && Boolean(outputPath);
  useMediaPool.setState({ error, earlierFilm: null, showsResult });
};

/** For as long as the open project is on screen. */
export const takeEndedRuns = (): (() => void) => {
  takeEndedRun();
  const stops = [useMediaPoolRun.subscribe(takeEndedRun), useMediaPool.subscribe(takeEndedRun)];
  return () => {
    for (const stop of stops) stop();
  };
};

/** From its film, or from what went wrong, back to what the project is made of. */
export const editMediaPool = (): void => {
  const { id } = useMediaPool.getState();
  useMediaPool.setState({ showsResult: false, error: null });
  // Also from an earlier film, in whose place it is not told.
  if (id && hasFailed(id)) void keepFilm(id, { awaitedJobId: null, failure: null });
};
