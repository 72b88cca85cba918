import { chmodSync, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Stands for the program that shows the system's file dialogs; whoever is asked twice cancels, and so does
 * who would choose something on a drive that is away.
 */
const PROGRAM = `#!/bin/sh
chosen=$(cat "$0.chosen" 2>/dev/null) || exit 1
first="\${chosen%%$(printf '\\037')*}"
case "$*" in
  *--question*) [ ! -d "$first" ] || { echo Folders; exit 1; } ;;
  *) rm "$0.chosen"; [ -d "$(dirname "$first")" ] || exit 1; printf '%s\\n' "$chosen" ;;
esac
`;

export interface FileDialogs {
  /** The search path of programs on which the stand-in comes first. */
  searchPath: string;
  /** The next dialog gives these files, or these folders; nothing cancels it. */
  choose: (...paths: string[]) => void;
  /** Whether no dialog has taken them yet. */
  isAwaited: () => boolean;
}

export const placeFileDialogs = (folder: string): FileDialogs => {
  const program = join(folder, 'zenity');
  mkdirSync(folder, { recursive: true });
  writeFileSync(program, PROGRAM);
  chmodSync(program, 0o755);
  return {
    searchPath: `${folder}${delimiter}${process.env.PATH}`,
    choose: (...paths) => {
      if (paths.length > 0) writeFileSync(`${program}.chosen`, paths.join('\u001f'));
      else rmSync(`${program}.chosen`, { force: true });
    },
    isAwaited: () => existsSync(`${program}.chosen`),
  };
};
