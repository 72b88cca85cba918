/*
 * Builds the project storage over the browser's local storage and puts it on `window`. The bridge
 * is looked up inside functions, at each call, and a page without one yields undefined instead of
 * throwing.
 */
import { desktopBridge } from '../bridge.ts';
import { getUserId } from '../service/session.ts';
import { createProjectStorage, type ProjectStorage } from './project-storage.ts';

declare global {
  interface Window {
    tovixProjectStorage: ProjectStorage;
  }
}

/** The one storage of all pages and their pop-up windows. */
export const tovixProjectStorage = createProjectStorage({
  browserStorage: window.localStorage,
  bridge: () => desktopBridge()?.projectDiskStore,
  owner: getUserId,
  chapterWriter: () => desktopBridge()?.writeChapterFlow,
  onError: () => window.dispatchEvent(new Event('tovix-project-save-error')),
});

window.tovixProjectStorage = tovixProjectStorage;
