import { errorMessage } from '../../common/coded-error.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { timeOf } from '../../common/projects/times.ts';
import { desktopBridge } from '../bridge.ts';
import { projectOfJob } from '../projects/jobs/project-of-job.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { hdOutputFor, isHdRendering, renderHdFromSpec } from '../projects/results/hd-render.ts';
import type { CloudJob } from '../service/jobs.ts';
import { madeFilmOf } from './made-films.ts';

/** Makes the HD films of finished jobs, each once: later ones only their user asks for. */

/** Made or found, whatever became of them: the next start looks for them again. */
const tried = new Set<string>();
let isLooking = false;

/** The project that a job was surely made from. */
const sourceOf = (job: CloudJob): MediaPoolProject | null => {
  const project = projectOfJob(useProjectsAndJobs.getState().projects, job);
  if (!project || project.type || !project.mpClips?.length) return null;
  // A project of that name with a film of its own may be another couple's.
  const isTheirs =
    !project.cloudJobId || project.cloudJobId === job.jobId || project.madeFilms?.[job.jobId];
  return isTheirs ? project : null;
};

const renderNext = async (): Promise<void> => {
  const waiting = useProjectsAndJobs
    .getState()
    .jobs.filter(({ jobId, status, renderSpecUrl }) => {
      return status === 'done' && renderSpecUrl && !tried.has(jobId);
    })
    .sort((a, b) => timeOf(b.createdAt) - timeOf(a.createdAt));
  for (const job of waiting) {
    const { jobId } = job;
    const project = sourceOf(job);
    if (!project) continue;
    const place = await hdOutputFor(jobId, job);
    if (!place) continue;
    tried.add(jobId);
    // Its user may have archived or deleted it.
    if (place.exists || place.wasMade) continue;
    const film = await renderHdFromSpec(job, madeFilmOf(job, project));
    // Somebody asked for another film while this one was looked up.
    if (!film.ok && film.code === 'busy') tried.delete(jobId);
    return;
  }
};

/** Makes the newest finished film that was never there in HD. */
export const renderNextHdInBackground = async (): Promise<void> => {
  if (isHdRendering() || isLooking || !desktopBridge()) return;
  isLooking = true;
  try {
    await renderNext();
  } catch (error) {
    console.warn('[hdRender] background render skipped:', errorMessage(error));
  } finally {
    isLooking = false;
  }
};

/** With every list of jobs that comes. */
export const followHdRenders = (): (() => void) =>
  useProjectsAndJobs.subscribe(({ jobs, projectsLoaded }, before) => {
    if (projectsLoaded && (jobs !== before.jobs || !before.projectsLoaded))
      void renderNextHdInBackground();
  });
