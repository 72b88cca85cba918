import { spawn } from 'node:child_process';
import type { Dialogs, FileFilter, OpenDialog } from './types.ts';

/** The system's file dialogs, by the small program that shows them on Linux desktops. */

const SEPARATOR = '\u001f';

const filterArgs = (filters: FileFilter[] = []): string[] =>
  filters.map(({ name, extensions }) => {
    // The program's patterns know no letter case.
    const patterns = extensions.map((extension) =>
      extension === '*' ? '*' : `*.${[...extension].map((letter) => eitherCase(letter)).join('')}`,
    );
    return `--file-filter=${name} | ${patterns.join(' ')}`;
  });

const eitherCase = (letter: string): string => {
  const [low, high] = [letter.toLowerCase(), letter.toUpperCase()];
  return low === high ? letter : `[${low}${high}]`;
};

const ask = (args: string[]): Promise<string[] | null> =>
  new Promise((resolve, reject) => {
    const dialog = spawn('zenity', ['--file-selection', `--separator=${SEPARATOR}`, ...args], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    let output = '';
    dialog.stdout.setEncoding('utf8');
    dialog.stdout.on('data', (text: string) => {
      output += text;
    });
    dialog.once('error', () =>
      reject(new Error('File dialogs need the program zenity. Install it and try again.')),
    );
    dialog.once('close', (code) => {
      const paths = output.replace(/\n$/, '').split(SEPARATOR).filter(Boolean);
      resolve(code === 0 && paths.length > 0 ? paths : null);
    });
  });

const titled = ({ title, defaultPath }: { title?: string; defaultPath?: string }): string[] => [
  ...(title ? [`--title=${title}`] : []),
  ...(defaultPath ? [`--filename=${defaultPath}`] : []),
];

export const createDialogs = (): Dialogs => ({
  open: (dialog: OpenDialog) =>
    ask([
      ...titled(dialog),
      ...(dialog.many ? ['--multiple'] : []),
      ...(dialog.folders && !dialog.files ? ['--directory'] : filterArgs(dialog.filters)),
    ]),
  save: async (dialog) => {
    const paths = await ask([
      '--save',
      '--confirm-overwrite',
      ...titled(dialog),
      ...filterArgs(dialog.filters),
    ]);
    return paths?.[0] ?? null;
  },
});
