import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { clipMapOf } from '../projects/uploads/cloud-names.ts';
import { pollCloudJob } from './poll-job.ts';
import { beginRun, isRunning, useMediaPoolRun } from './run.ts';
import { QUEUED_PCT } from './run-progress.ts';

/** Follows a project's film that was on its way when Tovix was closed. */
export const watchAgain = (id: string, project: MediaPoolProject): void => {
  const { awaitedJobId: jobId, name = '', mpClips = [], songPath, song2Path } = project;
  // One film is followed at a time.
  if (!jobId || isRunning()) return;
  beginRun(id, name);
  useMediaPoolRun.setState({ jobId, phase: 'queued', progress: QUEUED_PCT, stage: 'Starting' });
  const clips = mpClips.map((clip) => ({ ...clip, cloudName: clip.cloudName ?? clip.name }));
  void pollCloudJob(jobId, {
    clipMap: clipMapOf(clips),
    song1Path: songPath ?? null,
    song2Path: song2Path ?? null,
  });
};
