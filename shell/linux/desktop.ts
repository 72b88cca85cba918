import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Openers } from '../desktop.ts';
import { startOpener } from '../programs.ts';

const open = (target: string): Promise<string> => startOpener('xdg-open', [target]);

export const linuxOpeners: Openers = {
  open,
  reveal: async (path) => {
    // A comma would begin another file.
    const address = pathToFileURL(path).href.replaceAll(',', '%2C');
    const failure = await startOpener('dbus-send', [
      // Without a reply it would end well on a desktop that has no file manager to ask.
      '--print-reply',
      '--session',
      '--dest=org.freedesktop.FileManager1',
      '--type=method_call',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      `array:string:${address}`,
      'string:',
    ]);
    return failure && open(dirname(path));
  },
};
