/*
 * Writes a desktop entry for a link scheme into the user's own data folder, then makes it the
 * scheme's default with `xdg-mime`.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { LinkHandler } from '../link-registration.ts';
import { outputOf } from '../programs.ts';

const quoted = (part: string): string => `"${part.replace(/(["`$\\])/g, '\\$1')}"`;

export const registerOnLinux = async ({ scheme, name, command }: LinkHandler): Promise<void> => {
  // With `||` an empty variable counts as unset too.
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const folder = join(data, 'applications');
  const entry = `${scheme}-links.desktop`;
  await mkdir(folder, { recursive: true });
  await writeFile(
    join(folder, entry),
    [
      '[Desktop Entry]',
      'Type=Application',
      `Name=${name}`,
      `Exec=${command.map(quoted).join(' ')} %u`,
      'NoDisplay=true',
      `MimeType=x-scheme-handler/${scheme};`,
      '',
    ].join('\n'),
  );
  // This names the entry by its file name alone, so the file must be in place first.
  await outputOf('xdg-mime', ['default', entry, `x-scheme-handler/${scheme}`]);
};
