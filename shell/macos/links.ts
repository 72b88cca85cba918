import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { LinkHandler } from '../link-registration.ts';
import { outputOf } from '../programs.ts';

/** Links reach only a bundle, and as an event: this one hands each on to the script beside it. */
const SCRIPT = `on open location link
  set starter to POSIX path of (path to me) & "Contents/Resources/follow-link"
  do shell script quoted form of starter & " " & quoted form of link & " > /dev/null 2>&1 &"
end open location`;

const quoted = (part: string): string => `'${part.replaceAll("'", "'\\''")}'`;

/** A program that a click starts gets a short search path, without the user's own programs. */
const starterOf = (command: string[]): string =>
  `#!/bin/sh\nexport PATH=${quoted(process.env.PATH ?? '')}\nexec ${command.map(quoted).join(' ')} "$1"\n`;

export const registerOnMacos = async ({ scheme, name, command }: LinkHandler): Promise<void> => {
  const applications = join(homedir(), 'Applications');
  const bundle = join(applications, `${name} Links.app`);
  const starterIn = (folder: string) => join(folder, 'Contents/Resources/follow-link');
  const starter = starterOf(command);
  const present = await readFile(starterIn(bundle), 'utf8').catch(() => null);
  if (present === starter) return;

  const work = join(applications, `.${scheme}-links.app`);
  await mkdir(applications, { recursive: true });
  await rm(work, { recursive: true, force: true });
  await outputOf('osacompile', ['-o', work, '-e', SCRIPT]);
  const facts = join(work, 'Contents/Info.plist');
  const types = [{ CFBundleURLName: name, CFBundleURLSchemes: [scheme] }];
  for (const [key, type, value] of [
    ['CFBundleIdentifier', '-string', `${scheme}.links`],
    ['CFBundleURLTypes', '-json', JSON.stringify(types)],
    // Neither a window nor a place in the Dock.
    ['LSUIElement', '-bool', 'YES'],
  ] as const)
    await outputOf('plutil', ['-replace', key, type, value, facts]);
  await writeFile(starterIn(work), starter, { mode: 0o755 });
  // The changes broke the seal that the compiler set; not every system minds.
  await outputOf('codesign', ['--force', '--sign', '-', work]).catch(() => {});
  await rm(bundle, { recursive: true, force: true });
  await rename(work, bundle);
  // Started once, it becomes known to the system.
  await outputOf('open', ['-g', bundle]);
};
