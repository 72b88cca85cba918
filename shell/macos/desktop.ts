/*
 * Opens, reveals and previews paths by starting the macOS programs `open` and `qlmanage`.
 */
import type { Openers } from '../desktop.ts';
import { startOpener } from '../programs.ts';

export const macosOpeners: Openers = {
  open: (target) => startOpener('open', [target]),
  reveal: (path) => startOpener('open', ['-R', path]),
  quickLook: (path) => startOpener('qlmanage', ['-p', path]),
};
