import { desktopBridge } from '../../bridge.ts';

/** Shows a file in the system's file manager. */
export const revealInFolder = (path: string | null | undefined): void => {
  if (path) desktopBridge()?.revealFile(path);
};
