import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { useMediaPool } from '../../mediapool/project.ts';
import { projectNameFromClips } from '../../mediapool/project-names.ts';
import { refreshProjects, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { useProduct } from '../product.ts';
import { studioPayload } from './studio-payload.ts';

export const openStudio = async (): Promise<void> => {
  const bridge = desktopBridge();
  if (!bridge?.openStudio) {
    addToast({ message: 'Studio is unavailable in this build', type: 'error' });
    return;
  }
  await refreshProjects();
  const { id, name, film, outputPath } = useMediaPool.getState();
  const resultPath = useProduct.getState().mode === 'media-pool' ? outputPath : null;
  const current = { id, name: name || projectNameFromClips(film.mpClips), resultPath };
  const { projects, jobs } = useProjectsAndJobs.getState();
  await bridge.openStudio(studioPayload(current, projects, jobs));
};
