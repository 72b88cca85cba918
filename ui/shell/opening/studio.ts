import type { StudioPayload } from '../../../common/bridge/studio.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { findFilmOnScreen } from '../../mediapool/last-film.ts';
import { folderOf } from '../../shared/base-name.ts';
import { isLocalFilm } from '../../shared/local-film.ts';

/** The film on screen, and never another one. */
const findPayload = async (): Promise<StudioPayload> => {
  const { projectId, projectName, jobId, job, path, made } = await findFilmOnScreen();
  const project = { projectId, projectName };
  // Only a film that was made on this computer has its clip list beside it.
  if (!jobId) return isLocalFilm(path) ? { ...project, outputDir: folderOf(path) } : project;
  const { createdAt, selectedClipsUrl } = job ?? {};
  return { ...project, jobId, madeAt: timeOf(createdAt), selectedClipsUrl, songs: made.songs };
};

export const openStudio = async (): Promise<void> => {
  const bridge = desktopBridge();
  if (bridge?.openStudio) await bridge.openStudio(await findPayload());
  else addToast({ message: 'Studio is unavailable in this build', type: 'error' });
};
