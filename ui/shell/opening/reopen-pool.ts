import { useMediaPool } from '../../mediapool/project.ts';
import { useProduct } from '../product.ts';
import { openProject } from './open-project.ts';

const KEY = 'tovix.resume.mediaPool.v1';

const isShown = (): boolean => useProduct.getState().mode === 'media-pool';

const takeOpenPool = (): string | null => {
  try {
    const id = sessionStorage.getItem(KEY);
    sessionStorage.removeItem(KEY);
    return id;
  } catch {
    return null;
  }
};

/** Who loads the window again finds the media-pool project that was open, not an empty one. */
export const keepPoolOpen = (): (() => void) => {
  const last = takeOpenPool();
  if (last && isShown()) void openProject(last);
  const leave = (): void => {
    const { id } = useMediaPool.getState();
    if (!id || !isShown()) return;
    try {
      sessionStorage.setItem(KEY, id);
    } catch {
      // It is among the projects.
    }
  };
  window.addEventListener('pagehide', leave);
  return () => window.removeEventListener('pagehide', leave);
};
