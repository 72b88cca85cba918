import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

export interface LinkHandler {
  scheme: string;
  name: string;
  /** The program and its arguments; the link follows them. */
  command: string[];
}

const quoted = (part: string): string => `"${part.replace(/(["`$\\])/g, '\\$1')}"`;

/** Makes the application the one that opens links of its scheme. Linux desktops only. */
export const registerLinkHandler = ({ scheme, name, command }: LinkHandler): void => {
  if (process.platform !== 'linux') return;
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const folder = join(data, 'applications');
  const entry = `${scheme}-links.desktop`;
  mkdirSync(folder, { recursive: true });
  writeFileSync(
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
  const type = `x-scheme-handler/${scheme}`;
  execFileSync('xdg-mime', ['default', entry, type], { stdio: 'ignore' });
};
