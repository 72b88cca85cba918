import { tovixProjectStorage } from '../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../service/session.ts';
import { createFlow, type Flow } from '../veloran/flow/flow.ts';
import { reloadOn } from './resume.ts';
import { showView } from './view.ts';

let opened: Flow | null = null;

/** The highlights film that the signed-in account works on. */
export const openFilm = (): Flow => {
  opened = createFlow({
    storage: tovixProjectStorage,
    getUserId,
    reload: () => reloadOn('veloran'),
    leave: () => showView('projects'),
  });
  return opened;
};

/** For a sign-out: afterwards nothing of the film reaches its owner any more. */
export const saveOpenFilm = (): void => {
  opened?.projects.saveCurrentProject();
  opened?.saving.flush();
  opened = null;
};
