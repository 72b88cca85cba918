import type { StoredFlow } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { Review } from '../../../common/films/review.ts';
import type { Section } from '../../../common/films/sections.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { asMade } from '../../film/model/as-made.ts';
import { withTagsOf } from '../../film/model/file-tags.ts';
import { stepIndexOf } from '../../film/model/steps.ts';
import { restoreFilm } from '../../film/record.ts';
import { storedFilm } from '../../film/saved-film.ts';
import { projectIdForJob } from '../../projects/library/flow-copies.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { cloudFileName } from '../../projects/uploads/cloud-names.ts';
import { type CloudJob, getJob } from '../../service/jobs.ts';

/** The film of a cloud job that no project holds. */

const BOARD_STEP = stepIndexOf('grid');

/** In the sections that the job was sent with. */
const filesOfJob = (files: FootageFile[], { settings }: CloudJob): FootageFile[] => {
  const { sourceTags } = settings;
  if (!sourceTags) return files;
  const tagged = files.map((file) => ({ ...file, tag: sourceTags[cloudFileName(file)] }));
  return withTagsOf(files, tagged);
};

const withColors = (sections: Partial<Section>[], review: Review): Section[] => {
  const contract = review.song_contract?.content_sections;
  const colored = contract ?? (review as { content_sections?: Section[] }).content_sections ?? [];
  return sections.map((section) => ({
    ...section,
    color: section.color ?? colored.find(({ id }) => id === section.id)?.color,
  })) as Section[];
};

const filmOfReview = (
  job: CloudJob,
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

/**
 * With nothing but what the service keeps, and so without a song: null where it has no film; fails where it
 * does not answer.
 */
export const filmFromCloud = async (
  job: CloudJob,
  films: ProjectIndexEntry[] = [],
): Promise<StoredFlow | null> => {
  const fresh = await getJob(job.jobId);
  if (fresh.status !== 'done' || !fresh.selectedClipsUrl) return null;
  const answer = await desktopBridge()?.fetchJson(fresh.selectedClipsUrl);
  if (!answer?.ok) throw new Error(answer?.error || 'The film could not be fetched');
  if (!answer.data) return null;
  const projectId = projectIdForJob(job.jobId, films);
  return { projectId, ...filmOfReview(job, fresh, answer.data as Review) };
};

/** As the project had it when its last round was made; null: nobody knows it any more. */
const finishedFilm = async (id: string, jobId: string): Promise<StoredFlow | null> => {
  const kept = await tovixProjectStorage.request({ op: 'finished-film', id, jobId });
  return kept && storedFilm(asMade(restoreFilm(kept.flow)));
};

/**
 * A film of a project that goes on with another one, as a project of its own: whole, as it was finished, or
 * on the project's footage and without a song where nobody knows that any more.
 */
export const earlierFilm = async (
  project: ProjectRecord,
  job: CloudJob,
  films: ProjectIndexEntry[] = [],
): Promise<ProjectRecord | null> => {
  const finished = await finishedFilm(project.id, job.jobId);
  const flow = finished ?? (await filmFromCloud(job, films));
  if (!flow) return null;
  const id = projectIdForJob(job.jobId, films);
  const files = finished?.files ?? filesOfJob(project.flow.files ?? [], job);
  return {
    ...{ ...project, id, weddingId: project.weddingId ?? project.id },
    ...{ createdAt: undefined, hasBoard: true },
    flow: { ...flow, files, projectId: id, stepIndex: BOARD_STEP },
  };
};
