import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';

const GONE = 'This file is not where it was saved. Connect its drive and try again.';
const FAILURES = {
  openFile: 'No program on this computer could open this file.',
  revealFile: 'The folder of this file could not be shown.',
};

/** A film that a record remembers, where another may lie by now; else the path of a file just seen. */
export type Shown = string | WrittenFilm;

const isThere = async (file: Shown): Promise<boolean> => {
  const bridge = desktopBridge();
  const found =
    typeof file === 'string'
      ? bridge?.checkFilesExist([file]).then(([isFound]) => isFound)
      : bridge?.isFilmThere(file);
  return (await found?.catch(() => true)) !== false;
};

/** Hands a file to the system, which says nothing itself where that is in vain. */
const hand = async (file: Shown, to: keyof typeof FAILURES): Promise<void> => {
  const tell = (message: string) => addToast({ message, type: 'error' });
  const path = typeof file === 'string' ? file : file.path;
  if (await isThere(file))
    await desktopBridge()
      ?.[to](path)
      .catch(() => tell(FAILURES[to]));
  else tell(GONE);
};

/** Shows a file in the system's file manager. */
export const revealInFolder = (file: Shown | null | undefined): void => {
  if (file) void hand(file, 'revealFile');
};

/** Plays a film in the system's own player. */
export const playFile = (film: Shown): void => void hand(film, 'openFile');
