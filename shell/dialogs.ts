import { linuxDialogs } from './linux/dialogs.ts';
import { macosDialogs } from './macos/dialogs.ts';
import type { Dialogs } from './types.ts';
import { windowsDialogs } from './windows/dialogs.ts';

/** The system's file dialogs, by programs that every such system has or can install. */
export const createDialogs = (system: NodeJS.Platform = process.platform): Dialogs => {
  if (system === 'darwin') return macosDialogs;
  return system === 'win32' ? windowsDialogs : linuxDialogs;
};
