import { create } from 'zustand';
import { tovixProjectStorage } from '../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../service/session.ts';
import { createFlow, type Flow } from '../veloran/flow/flow.ts';
import { reloadOn } from './resume.ts';
import { showView } from './view.ts';

/** The highlights film on screen, or kept behind another product. */
export const useOpenFilm = create<{ flow: Flow | null }>(() => ({ flow: null }));

/** The highlights film that the signed-in account works on. */
export const openFilm = (): Flow => {
  const flow = createFlow({
    storage: tovixProjectStorage,
    getUserId,
    reload: () => reloadOn('veloran'),
    leave: () => showView('projects'),
  });
  return {
    ...flow,
    open: () => {
      useOpenFilm.setState({ flow });
      return flow.open();
    },
  };
};

/** For a sign-out: afterwards nothing of the film reaches its owner any more. */
export const saveOpenFilm = (): void => {
  const { flow } = useOpenFilm.getState();
  flow?.projects.saveCurrentProject();
  flow?.saving.flush();
  useOpenFilm.setState({ flow: null });
};
