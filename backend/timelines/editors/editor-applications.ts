import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { EditorOpenResult } from '../../../common/bridge/timelines.ts';
import type { Application } from '../../application.ts';
import { run } from '../../run.ts';
import { startChild } from '../../tools/children.ts';

/** The editing applications of this computer. */

const { applications: APPLICATIONS } = run.folders;

const isBundle = (name: string): boolean => /\.app$/i.test(name);

const listFolder = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

/**
 * An entry is the application, or a folder that holds it beside its helpers; starting the folder
 * itself would fail without a word.
 */
const applicationIn = async (folder: string, entry: string): Promise<string | null> => {
  if (isBundle(entry)) return join(folder, entry);
  const inside = (await listFolder(join(folder, entry))).filter(isBundle);
  const name = inside.find((name) => name.startsWith(entry)) ?? inside[0];
  return name === undefined ? null : join(folder, entry, name);
};

const findIn = async (
  folder: string,
  choose: (names: string[]) => string | undefined,
): Promise<string | null> => {
  const entry = choose(await listFolder(folder));
  return entry === undefined ? null : applicationIn(folder, entry);
};

/** The newest that is installed. */
export const findPremiereApp = (folder = APPLICATIONS): Promise<string | null> =>
  findIn(folder, (names) =>
    names
      .filter((name) => /^adobe premiere pro/i.test(name))
      .sort()
      .at(-1),
  );

export const findFinalCutApp = (folder = APPLICATIONS): Promise<string | null> =>
  findIn(folder, (names) => names.find((name) => /^final cut pro.*\.app$/i.test(name)));

export const findResolveAppBundle = (folder = APPLICATIONS): Promise<string | null> =>
  findIn(folder, (names) => names.find((name) => /davinci resolve/i.test(name)));

/** Starts an application, with a file if one is given; nobody waits for it. */
export const launchApplication = (application: string, ...files: string[]): void => {
  startChild('open', ['-a', application, ...files], { stdio: 'ignore' });
};

/**
 * Opens a timeline in its editor and answers that application; null where it is missing, and the
 * file is shown for an import by hand.
 */
export const openOrReveal = async (
  { folders, desktop }: Pick<Application, 'folders' | 'desktop'>,
  file: string,
  find: typeof findPremiereApp,
): Promise<string | null> => {
  const application = await find(folders.applications);
  if (application) launchApplication(application, file);
  else await desktop.revealPath(file).catch(() => {});
  return application;
};

export const openInFinalCut = async (
  app: Pick<Application, 'folders' | 'desktop'>,
  file: string,
): Promise<EditorOpenResult> =>
  (await openOrReveal(app, file, findFinalCutApp))
    ? { ok: true, opened: true, file }
    : { ok: true, opened: false, manual: true, file, reason: 'fcp-not-found' };
