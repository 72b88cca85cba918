import { create } from 'zustand';
import { useMediaPool } from '../../mediapool/project.ts';
import { useProduct } from '../product.ts';
import { openProject } from './open-project.ts';

const KEY = 'tovix.resume.mediaPool.v1';

const isShown = (): boolean => useProduct.getState().mode === 'media-pool';

const takeOpenPool = (): string | null => {
  try {
    const id = sessionStorage.getItem(KEY);
    sessionStorage.removeItem(KEY);
    return isShown() ? id : null;
  } catch {
    return null;
  }
};

/** The project of before a reload, until it is open again: an empty one in its place would be worked on. */
export const useReopenedPool = create<{ id: string | null }>(() => ({ id: takeOpenPool() }));

const reopenPool = async (): Promise<void> => {
  const { id } = useReopenedPool.getState();
  if (id) await openProject(id);
  useReopenedPool.setState({ id: null });
};

/** Who loads the window again finds the media-pool project that was open, not an empty one. */
export const keepPoolOpen = (): (() => void) => {
  void reopenPool();
  const leave = (): void => {
    const id = useReopenedPool.getState().id ?? useMediaPool.getState().id;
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
