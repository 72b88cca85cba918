import type { Openers } from '../desktop.ts';
import { startOpener } from '../programs.ts';

/**
 * The Explorer ends with code 1 also when all went well. Without quotes around the name alone it
 * takes a comma for the end of the name and shows the user's documents.
 */
const explorer = (before: string, target: string): Promise<string> =>
  startOpener('explorer', [`${before}"${target.replaceAll('"', '%22')}"`], {
    verbatim: true,
    anyCode: true,
  });

export const windowsOpeners: Openers = {
  open: (target) => explorer('', target),
  reveal: (path) => explorer('/select,', path),
};
