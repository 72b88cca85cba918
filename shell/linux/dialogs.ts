/*
 * Builds zenity command lines for opening and saving, and turns its exit code and output into
 * paths or null. Both dialogs go through selectPaths, which runs the program by way of show;
 * opening may ask a question first. Null means that nothing was chosen, while a program that
 * cannot be run is an error.
 */
import { type Answer, ask } from '../programs.ts';
import type { Dialogs, FileFilter, OpenDialog } from '../types.ts';

/**
 * Zenity would join paths with a bar by default, which file names may contain.
 */
const SEPARATOR = '\u001f';

/**
 * The extension "mp4" becomes `*.[mM][pP]4`; the digit has no other case and stays bare.
 */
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

const show = async (args: string[]): Promise<Answer> => {
  const { code, output } = await ask('zenity', args).catch(() => {
    throw new Error('File dialogs need the program zenity. Install it and try again.');
  });
  // Only the one line break that zenity adds is cut, so a name that itself ends in one keeps it.
  return { code, output: output.replace(/\n$/, '') };
};

const selectPaths = async (args: string[]): Promise<string[] | null> => {
  const { code, output } = await show(['--file-selection', `--separator=${SEPARATOR}`, ...args]);
  const paths = output.split(SEPARATOR).filter(Boolean);
  return code === 0 && paths.length > 0 ? paths : null;
};

const titled = ({ title, defaultPath }: { title?: string; defaultPath?: string }): string[] => [
  ...(title ? [`--title=${title}`] : []),
  ...(defaultPath ? [`--filename=${defaultPath}`] : []),
];

/** One dialog shows either files or folders, so where both will do the user first says which. */
const kindToOpen = async (dialog: OpenDialog): Promise<'files' | 'folders' | null> => {
  const { files, folders, title, message = '' } = dialog;
  // With neither kind asked for, files are offered.
  if (!files || !folders) return folders ? 'folders' : 'files';
  const question = ['--question', ...titled({ title }), '--no-markup', `--text=${message}`];
  const buttons = ['--ok-label=Files', '--cancel-label=Cancel', '--extra-button=Folders'];
  // Cancel and the extra button both end with a code other than 0; only the extra one prints its
  // label, which tells them apart.
  const { code, output } = await show([...question, ...buttons]);
  if (code === 0) return 'files';
  return output === 'Folders' ? 'folders' : null;
};

export const linuxDialogs: Dialogs = {
  open: async (dialog) => {
    const kind = await kindToOpen(dialog);
    if (!kind) return null;
    return selectPaths([
      ...titled(dialog),
      ...(dialog.many ? ['--multiple'] : []),
      ...(kind === 'folders' ? ['--directory'] : filterArgs(dialog.filters)),
    ]);
  },
  save: async (dialog) => {
    const paths = await selectPaths([
      '--save',
      '--confirm-overwrite',
      ...titled(dialog),
      ...filterArgs(dialog.filters),
    ]);
    return paths?.[0] ?? null;
  },
};
