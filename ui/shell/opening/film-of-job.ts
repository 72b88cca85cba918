import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { Review } from '../../../common/films/review.ts';
import type { Section } from '../../../common/films/sections.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { withTagsOf } from '../../film/model/file-tags.ts';
import { stepIndexOf } from '../../film/model/steps.ts';
import { flowForJob, projectIdForJob } from '../../projects/library/flow-copies.ts';
import { cloudFileName } from '../../projects/uploads/cloud-names.ts';
import type { CloudJob } from '../../service/jobs.ts';

/** The film of a cloud job that no project holds. */

const BOARD_STEP = stepIndexOf('grid');

/** In the sections that the job was sent with. */
const filesOfJob = (files: FootageFile[], { settings }: CloudJob): FootageFile[] => {
  const { sourceTags } = settings;
  if (!sourceTags) return files;
  const tagged = files.map((file) => ({ ...file, tag: sourceTags[cloudFileName(file)] }));
  return withTagsOf(files, tagged);
};

/**
 * On the songs and the footage of the project that the job was made from; its film is still to be
 * fetched. The project keeps the film that it has by now: this one is saved beside it.
 */
export const filmBesideProject = (
  project: ProjectRecord,
  job: CloudJob,
  films: ProjectIndexEntry[],
): ProjectRecord => {
  const { jobId } = job;
  const flow = { ...flowForJob(project.flow, jobId), stepIndex: BOARD_STEP };
  if (!project.flow.review) return { ...project, flow };
  const id = projectIdForJob(jobId, films);
  const weddingId = project.weddingId ?? project.id;
  const facts = { id, weddingId, createdAt: undefined, hasBoard: false };
  return {
    ...project,
    ...facts,
    flow: { ...flow, files: filesOfJob(flow.files ?? [], job), projectId: id },
  };
};

const withColors = (sections: Partial<Section>[], review: Review): Section[] => {
  const contract = review.song_contract?.content_sections;
  const colored = contract ?? (review as { content_sections?: Section[] }).content_sections ?? [];
  return sections.map((section) => ({
    ...section,
    color: section.color ?? colored.find(({ id }) => id === section.id)?.color,
  })) as Section[];
};

type JobFacts = Pick<CloudJob, 'jobId' | 'name'> & Partial<CloudJob>;

const filmOfReview = (
  job: JobFacts,
  fresh: CloudJob,
  review: Review,
): Omit<StoredFlow, 'projectId'> => {
  const { songFilename, veloranSections, weddingDate } = job.settings ?? fresh.settings ?? {};
  const { content_sections: reviewed } = review as { content_sections?: Section[] };
  return {
    weddingDate: weddingDate ?? null,
    stepIndex: BOARD_STEP,
    songs: [{ name: songFilename || job.name || 'Song', path: '' }],
    files: [],
    sections: withColors(veloranSections ?? reviewed ?? [], review),
    analysisState: 'idle',
    generateState: 'done',
    review,
    cloudJobId: job.jobId,
    initialRoundPreparedJobId: job.jobId,
  };
};

interface Service {
  getJob: (jobId: string) => Promise<CloudJob>;
  fetchJson: DesktopBridge['fetchJson'];
  /** Those that have a project: this one takes nobody's place. */
  films?: ProjectIndexEntry[];
}

/** With nothing but what the service keeps: null where it has no film; fails where it does not answer. */
export const filmFromCloud = async (
  job: JobFacts,
  { getJob, fetchJson, films = [] }: Service,
): Promise<StoredFlow | null> => {
  const fresh = await getJob(job.jobId);
  if (fresh.status !== 'done' || !fresh.selectedClipsUrl) return null;
  const answer = await fetchJson(fresh.selectedClipsUrl);
  if (!answer?.ok) throw new Error(answer?.error || 'The film could not be fetched');
  if (!answer.data) return null;
  const projectId = projectIdForJob(job.jobId, films);
  return { projectId, ...filmOfReview(job, fresh, answer.data as Review) };
};
