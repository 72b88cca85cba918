import type { CeremonyCutRequest } from '../../../common/bridge/full-movie.ts';
import type { MulticamCutList, MulticamSyncMap } from '../../../common/films/multicam-cut.ts';
import { desktopBridge } from '../../bridge.ts';
import { multicamAliasMap } from '../../projects/jobs/clip-aliases.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { pruneUntaggedFootage } from '../../projects/library/footage-library.ts';
import { type CloudJob, getJob } from '../../service/jobs.ts';
import type { ApiError } from '../../service/request.ts';
import { isSilence } from '../../service/request-while-heard.ts';
import type { Ceremony } from '../model/movie-record.ts';

/** The job behind a finished cut, or the one that makes it. */
export const cutJobId = ({ result, cloudJobId }: Ceremony): string | null =>
  result?.jobId ?? cloudJobId;

export const cutJob = (cut: Ceremony): CloudJob | undefined => {
  const wanted = cutJobId(cut);
  return useProjectsAndJobs.getState().jobs.find(({ jobId }) => jobId === wanted);
};

/** Holds until the service answers again. */
export const UNHEARD =
  'The Tovix service can’t be reached now, and only it knows how this was cut. Try again in a moment.';

/** Null: the service has none any more. Fails where that cannot be known now. */
const askForJob = async (jobId: string): Promise<CloudJob | null> => {
  try {
    return await getJob(jobId);
  } catch (error) {
    if (isSilence(error)) throw new Error(UNHEARD, { cause: error });
    if ((error as Partial<ApiError>).status === 404) return null;
    throw error;
  }
};

/** The list of jobs may not have come yet, or be an old one: a job that is not in it is asked for. */
export const findCutJob = async (cut: Ceremony): Promise<CloudJob | null> => {
  const jobId = cutJobId(cut);
  return cutJob(cut) ?? (jobId ? askForJob(jobId) : null);
};

export type CutPlan = Required<Pick<CeremonyCutRequest, 'edl' | 'sync' | 'localFiles' | 'aliases'>>;

/** The user's files that a cut shows or lets hear: others went up, and were not needed. */
export const filesOfPlan = ({
  edl,
  sync,
  aliases = {},
}: Pick<CeremonyCutRequest, 'edl' | 'sync' | 'aliases'>): string[] => {
  const { recorder, cameraAudio = [], ambience = [] } = sync as MulticamSyncMap;
  const seen = Array.isArray(edl) ? (edl as MulticamCutList).map(({ src }) => src) : [];
  const named = new Set([...seen, recorder, ...cameraAudio, ...ambience]);
  return Object.entries(aliases).flatMap(([alias, path]) => (named.has(alias) ? path : []));
};

/** What a cut's files are called at the service; cuts of older versions have only their setup to tell. */
const aliasesOf = ({ uploadedFiles, cameras, audioFile }: Ceremony, jobId: string) =>
  uploadedFiles[jobId] ?? multicamAliasMap(pruneUntaggedFootage(cameras), audioFile);

/** The user's files that went up for it, where they lie now. */
export const filesOfCut = (cut: Ceremony): string[] =>
  Object.values(aliasesOf(cut, cutJobId(cut) ?? ''));

const fetchCut = async (job: CloudJob | null) => {
  if (!job?.edlUrl || !job.syncUrl) throw new Error('This cut has no timeline data on the server');
  const bridge = desktopBridge();
  const [edl, sync] = await Promise.all([
    bridge?.fetchJson(job.edlUrl),
    bridge?.fetchJson(job.syncUrl),
  ]);
  return edl?.ok && sync?.ok ? { edl: edl.data, sync: sync.data } : null;
};

/** How the service cut it, and the user's own files in it. */
export const loadCutPlan = async (cut: Ceremony, known?: CloudJob | null): Promise<CutPlan> => {
  const job = known ?? (await findCutJob(cut));
  // A line that fails for a moment is no list that is gone.
  const found = (await fetchCut(job)) ?? (job && (await fetchCut(await askForJob(job.jobId))));
  if (!job || !found) throw new Error('Could not load the cut list');
  const aliases = aliasesOf(cut, job.jobId);
  return { ...found, localFiles: Object.values(aliases), aliases };
};
