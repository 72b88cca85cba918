/*
 * Decides whether the application may update where it stands, finds the update client and runs its
 * checks. The setup has to finish first: until it has stored a client, a check returns null. After
 * that an early forced check and a repeating one go through the same function, which joins a
 * running cycle, keeps a pause between starts, and stops asking once a download is ready or the
 * authorization was cancelled. That state lives in the closure of createUpdates, and the client's
 * error event changes it too. Failures during setup and checks are logged, not thrown.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Run } from '../run.ts';

/** When the application moves itself into place, looks for a new version and takes it. */

export interface UpdateClient {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  autoRunAppAfterInstall: boolean;
  on(event: 'error', listener: (error: unknown) => void): void;
  on(event: 'update-downloaded', listener: (update: { version: string }) => void): void;
  checkForUpdates(): Promise<UpdateCheck | null>;
}

export interface UpdateCheck {
  downloadPromise?: Promise<unknown> | null;
}

/** What the system's Applications folder means to a packaged macOS application. */
export interface Installation {
  isPackaged: boolean;
  isInApplicationsFolder(): boolean;
  /** On success the moved copy starts; false: the user declined. */
  moveToApplicationsFolder(): boolean;
}

export interface Logger {
  log(...parts: unknown[]): void;
  warn(...parts: unknown[]): void;
}

/**
 * The client that the packaging put among the resources, working from its release feed; null where
 * an application came without one.
 */
export const shippedUpdateClient = ({ folders }: Run): (() => Promise<UpdateClient>) | null => {
  const file = join(folders.resources, 'update-client/index.js');
  if (!existsSync(file)) return null;
  // The client is imported only when the returned function is called. The path has to become a
  // file URL, because import() would take the drive letter of an absolute Windows path for a URL
  // scheme.
  return async () => (await import(pathToFileURL(file).href)).createUpdateClient();
};

/** An application that was not moved by hand stays where it is: there is no bundle to move. */
export const installationOf = ({ isPackaged, folders }: Run): Installation => ({
  isPackaged,
  // The closing slash keeps a folder such as /Applications-old from matching; an Applications
  // folder within a user's home does not count either.
  isInApplicationsFolder: () => folders.application.startsWith('/Applications/'),
  moveToApplicationsFolder: () => false,
});

/**
 * Anything that is not an Error, or an Error with an empty message, gets the fixed text.
 */
const messageOf = (error: unknown): string =>
  (error instanceof Error && error.message) || 'Update check failed';

export const prepareDesktopInstallation = (
  app: Installation,
  platform: NodeJS.Platform,
  logger: Logger = console,
): { canUpdate: boolean; relaunching: boolean } => {
  if (!app.isPackaged) return { canUpdate: false, relaunching: false };
  if (platform !== 'darwin' || app.isInApplicationsFolder())
    return { canUpdate: true, relaunching: false };
  try {
    // This copy does not update in either case; relaunching tells the caller whether the move went
    // through.
    return { canUpdate: false, relaunching: app.moveToApplicationsFolder() };
  } catch (error) {
    logger.warn('[updater] Could not move application:', messageOf(error));
    return { canUpdate: false, relaunching: false };
  }
};

const AUTHORIZATION_CANCELLED = -60006;

/** The user closed the system's question for a password: it must not come back every few minutes. */
export const isUpdateAuthorizationCancelled = (error: unknown): boolean => {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  // The code may come as a number, as a string, or only within the message. The lookahead refuses
  // a longer number: 'Code: -60006.' matches, 'Code=-600061' does not.
  return (
    Number(code) === AUTHORIZATION_CANCELLED ||
    /errAuthorizationCanceled|Code[=:\s]+-60006(?!\w)/i.test(String(message ?? ''))
  );
};

const FIRST_CHECK_MS = 1500;
const CHECK_EVERY_MS = 900_000;
/**
 * Five minutes against the timer's fifteen: the timer's own check passes unless another one began
 * shortly before it.
 */
const LEAST_PAUSE_MS = 300_000;

export const createUpdates = (
  { isPackaged }: Pick<Run, 'isPackaged'>,
  loadClient: () => UpdateClient | Promise<UpdateClient>,
  logger: Logger = console,
  now: () => number = Date.now,
) => {
  let desktopAutoUpdater: UpdateClient | null = null;
  let lastAutoUpdateCheckAt = 0;
  let desktopUpdateCyclePromise: Promise<UpdateCheck | null> | null = null;
  let desktopUpdateReadyToInstall = false;
  let desktopUpdateAuthorizationCancelled = false;

  const runCycle = async (client: UpdateClient): Promise<UpdateCheck | null> => {
    try {
      const check = await client.checkForUpdates();
      if (check?.downloadPromise) {
        // Waiting here keeps the cycle open for the whole download, so calls made meanwhile join
        // it instead of asking again.
        await check.downloadPromise;
        desktopUpdateReadyToInstall = true;
      }
      return check;
    } catch (error) {
      desktopUpdateReadyToInstall = false;
      logger.warn('[updater]', messageOf(error));
      return null;
    }
  };

  const checkForDesktopUpdate = async (force = false): Promise<UpdateCheck | null> => {
    // A finished download blocks further checks only until the client reports an error; a
    // cancelled authorization blocks them for the rest of the run, even forced ones.
    if (!desktopAutoUpdater || desktopUpdateReadyToInstall || desktopUpdateAuthorizationCancelled)
      return null;
    if (desktopUpdateCyclePromise) return desktopUpdateCyclePromise;
    if (!force && now() - lastAutoUpdateCheckAt < LEAST_PAUSE_MS) return null;
    // Set at the start, so a check that fails uses up the pause as well.
    lastAutoUpdateCheckAt = now();
    desktopUpdateCyclePromise = runCycle(desktopAutoUpdater).finally(() => {
      // runCycle turns failures into null, so the shared promise does not reject; clearing it lets
      // the next call start a new cycle.
      desktopUpdateCyclePromise = null;
    });
    return desktopUpdateCyclePromise;
  };

  const setupAutoUpdater = async (): Promise<void> => {
    // Without packaging no client is loaded, and later checks simply return null.
    if (!isPackaged) return;
    try {
      const client = await loadClient();
      client.autoDownload = true;
      client.autoInstallOnAppQuit = true;
      client.autoRunAppAfterInstall = true;
      client.on('error', (error) => {
        desktopUpdateReadyToInstall = false;
        if (isUpdateAuthorizationCancelled(error)) desktopUpdateAuthorizationCancelled = true;
        logger.warn('[updater]', messageOf(error));
      });
      client.on('update-downloaded', ({ version }) =>
        logger.log('[updater] גרסה', version, 'ירדה — תותקן בסגירה'),
      );
      // Stored only after the options and listeners are in place, so no check can run on a client
      // that is half set up.
      desktopAutoUpdater = client;
      // Neither timer keeps the process alive by itself.
      setTimeout(() => checkForDesktopUpdate(true), FIRST_CHECK_MS).unref();
      setInterval(() => checkForDesktopUpdate(), CHECK_EVERY_MS).unref();
    } catch (error) {
      logger.warn('[updater] לא זמין:', messageOf(error));
    }
  };

  return { setupAutoUpdater, checkForDesktopUpdate };
};
