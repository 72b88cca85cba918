import type { StudioPayload } from '../../../common/bridge/studio.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { folderOf } from '../../shared/base-name.ts';
import { isLocalFilm } from '../../shared/local-film.ts';
import { compareBySavedAt, isHighlightProject, isHighlightsJob } from './project-order.ts';

interface Current {
  id: string | null;
  name: string;
  /** The film on screen, if it is one of the media pool. */
  resultPath: string | null;
}

/** What the Studio opens: the film on screen, else the project's own, else the newest there is. */
export const studioPayload = (
  { id, name, resultPath }: Current,
  projects: LegacyProject[],
  jobs: CloudJob[],
): StudioPayload => {
  const candidates = projects.filter(isHighlightProject).sort(compareBySavedAt);
  const current = candidates.find((project) => id !== null && project.id === id);
  const projectName = current?.name || name;
  if (isLocalFilm(resultPath))
    return { projectId: current?.id ?? id, projectName, outputDir: folderOf(resultPath) };

  const rendered = [current, ...candidates].find((project) => isLocalFilm(project?.outputPath));
  if (rendered?.outputPath)
    return {
      projectId: rendered.id,
      projectName: rendered.name || 'Untitled',
      outputDir: folderOf(rendered.outputPath),
    };

  const done = jobs
    .filter((job) => job.status === 'done' && job.selectedClipsUrl && isHighlightsJob(job))
    .sort(compareBySavedAt);
  const job =
    done.find(({ jobId }) => jobId === current?.cloudJobId) ??
    done.find((own) => own.name === current?.name) ??
    done[0];
  if (!job)
    return { projectId: current?.id ?? null, projectName: projectName || 'Untitled project' };
  // Any other project's footage and edit would be taken for the film's own.
  const local =
    candidates.find(({ cloudJobId }) => cloudJobId === job.jobId) ??
    candidates.find((project) => project.name === job.name);
  return {
    projectId: local?.id ?? null,
    projectName: job.name || local?.name || 'Untitled',
    selectedClipsUrl: job.selectedClipsUrl,
  };
};
