import type { CeremonyCutRequest } from '../../../common/bridge/full-movie.ts';
import type { MulticamCutList, MulticamSyncMap } from '../../../common/films/multicam-cut.ts';
import { desktopBridge } from '../../bridge.ts';
import { multicamAliasMap } from '../../projects/jobs/clip-aliases.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { pruneUntaggedFootage } from '../../projects/library/footage-library.ts';
import type { CloudJob } from '../../service/jobs.ts';
import type { Ceremony } from '../model/movie-record.ts';

/** The job behind a finished cut, or the one that makes it. */
export const cutJobId = ({ result, cloudJobId }: Ceremony): string | null =>
  result?.jobId ?? cloudJobId;

export const cutJob = (cut: Ceremony): CloudJob | undefined => {
  const wanted = cutJobId(cut);
  return useProjectsAndJobs.getState().jobs.find(({ jobId }) => jobId === wanted);
};

type CutPlan = Required<Pick<CeremonyCutRequest, 'edl' | 'sync' | 'localFiles' | 'aliases'>>;

/** The user's files that a cut shows or lets hear: others went up, and were not needed. */
export const filesOfPlan = ({ edl, sync, aliases }: CutPlan): string[] => {
  const { recorder, cameraAudio = [], ambience = [] } = sync as MulticamSyncMap;
  const seen = Array.isArray(edl) ? (edl as MulticamCutList).map(({ src }) => src) : [];
  const named = new Set([...seen, recorder, ...cameraAudio, ...ambience]);
  return Object.entries(aliases).flatMap(([alias, path]) => (named.has(alias) ? path : []));
};

/** How the service cut it, and the user's own files in it. */
export const loadCutPlan = async (cut: Ceremony): Promise<CutPlan> => {
  const job = cutJob(cut);
  if (!job?.edlUrl || !job.syncUrl) throw new Error('This cut has no timeline data on the server');
  const bridge = desktopBridge();
  const [edl, sync] = await Promise.all([
    bridge?.fetchJson(job.edlUrl),
    bridge?.fetchJson(job.syncUrl),
  ]);
  if (!edl?.ok || !sync?.ok) throw new Error('Could not load the cut list');
  const { uploadedFiles, cameras, audioFile } = cut;
  // The setup may have changed since; cuts of older versions have only that.
  const aliases =
    uploadedFiles[job.jobId] ?? multicamAliasMap(pruneUntaggedFootage(cameras), audioFile);
  return { edl: edl.data, sync: sync.data, localFiles: Object.values(aliases), aliases };
};
