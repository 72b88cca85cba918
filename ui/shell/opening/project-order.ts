import type { StoredFlow } from '../../../common/films/flow.ts';
import type { CloudJob } from '../../service/jobs.ts';

interface JobProject {
  isDamaged?: true;
  id?: string;
  cloudJobId?: string | null;
  projectId?: string;
  flow?: StoredFlow;
}

/**
 * The project that holds a job's film, else the one the job was made from: that one may hold the film
 * of a later job. An entry of the list serves as well as a whole project.
 */
export const savedProjectForJob = <Project extends JobProject>(
  projects: Project[] | null | undefined,
  { jobId, settings }: Pick<CloudJob, 'jobId'> & Partial<CloudJob>,
): Project | null => {
  const known = (Array.isArray(projects) ? projects : []).filter(({ isDamaged }) => !isDamaged);
  const source = settings?.clientProjectId;
  const holder = known.find(({ cloudJobId, flow }) => (cloudJobId ?? flow?.cloudJobId) === jobId);
  const origin = () =>
    known.find(({ id, projectId, flow }) => [id, projectId, flow?.projectId].includes(source));
  return holder ?? (source ? origin() : null) ?? null;
};
