import { desktopBridge } from '../../bridge.ts';
import { getUserId } from '../../service/session.ts';
import { createProjectStorage, type ProjectStorage } from './project-storage.ts';

declare global {
  interface Window {
    tovixProjectStorage: ProjectStorage;
  }
}

let isLeaving = false;

/** The one storage of all pages and their pop-up windows. */
export const tovixProjectStorage = createProjectStorage({
  browserStorage: window.localStorage,
  bridge: () => desktopBridge()?.projectDiskStore,
  patientBridge: () => desktopBridge()?.projectDiskRequest,
  owner: getUserId,
  chapterWriter: () => (isLeaving ? undefined : desktopBridge()?.writeChapterFlow),
  onError: () => window.dispatchEvent(new Event('tovix-project-save-error')),
});

window.tovixProjectStorage = tovixProjectStorage;

/** A page that is left takes its large messages with it: only blocking writes arrive by then. */
window.addEventListener('beforeunload', () => {
  isLeaving = true;
  setTimeout(() => {
    isLeaving = false;
  });
  tovixProjectStorage.finishWrites();
});
