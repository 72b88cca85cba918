import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';

const GONE = 'This file is not where it was saved. Connect its drive and try again.';
const NOT_OPENED = 'No program on this computer could open this file.';

/** Hands a file to the system, which says nothing itself where that is in vain. */
const hand = async (path: string, to: 'openFile' | 'revealFile'): Promise<void> => {
  const bridge = desktopBridge();
  const found = await bridge?.checkFilesExist([path]).catch(() => null);
  const tell = (message: string) => addToast({ message, type: 'error' });
  if (found?.[0] === false) tell(GONE);
  else await bridge?.[to](path).catch(() => tell(NOT_OPENED));
};

/** Shows a file in the system's file manager. */
export const revealInFolder = (path: string | null | undefined): void => {
  if (path) void hand(path, 'revealFile');
};

/** Plays a film in the system's own player. */
export const playFile = (path: string): void => void hand(path, 'openFile');
