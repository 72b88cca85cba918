import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';

const GONE = 'This file is not where it was saved. Connect its drive and try again.';
const FAILURES = {
  openFile: 'No program on this computer could open this file.',
  revealFile: 'The folder of this file could not be shown.',
};

/** Hands a file to the system, which says nothing itself where that is in vain. */
const hand = async (path: string, to: keyof typeof FAILURES): Promise<void> => {
  const bridge = desktopBridge();
  const found = await bridge?.checkFilesExist([path]).catch(() => null);
  const tell = (message: string) => addToast({ message, type: 'error' });
  if (found?.[0] === false) tell(GONE);
  else await bridge?.[to](path).catch(() => tell(FAILURES[to]));
};

/** Shows a file in the system's file manager. */
export const revealInFolder = (path: string | null | undefined): void => {
  if (path) void hand(path, 'revealFile');
};

/** Plays a film in the system's own player. */
export const playFile = (path: string): void => void hand(path, 'openFile');
