import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Small stand-ins for programs of macOS, Windows and Linux desktops. Each checks what it is given as
 * the real one would and answers in its form; what they keep or show lies in one file for each.
 */
export const placePrograms = (folder: string, ...names: string[]) => {
  mkdirSync(folder, { recursive: true });
  for (const name of names) {
    const program = join(import.meta.dirname, `${name}.mjs`);
    const script = `#!/bin/sh\nSTATE='${join(folder, name)}.json' exec '${process.execPath}' '${program}' "$@"\n`;
    writeFileSync(join(folder, name), script, { mode: 0o755 });
    writeFileSync(join(folder, `${name}.json`), '{}');
  }
  return {
    searchPath: `${folder}${delimiter}${process.env.PATH}`,
    // biome-ignore lint/suspicious/noExplicitAny: each program keeps its own kind of facts
    stateOf: (name: string): any => JSON.parse(readFileSync(join(folder, `${name}.json`), 'utf8')),
    setState: (name: string, state: unknown) =>
      writeFileSync(join(folder, `${name}.json`), JSON.stringify(state)),
  };
};
