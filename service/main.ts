/**
 * The Tovix service of this machine: accounts, uploads, songs, scans and films for the application,
 * everything in one folder. Mails are printed here instead of being sent.
 *
 * TOVIX_SERVICE_PORT     port on loopback, 4780 unless set; 0 takes any free one
 * TOVIX_SERVICE_DATA     folder of its state, in the user's data folder unless set
 * TOVIX_SERVICE_CONTROL  1 opens the control address for tests (control/control.ts)
 * TOVIX_MAINTAINER_EMAIL the account that may fetch the training pairs; nobody unless set
 */
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { requestSingleInstance } from '../shell/instance.ts';
import { startService } from './server.ts';

const userDataFolder = (): string => {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  if (process.platform === 'win32')
    return process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local');
  return process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
};

const port = Number(process.env.TOVIX_SERVICE_PORT || 4780);
const dataFolder = resolve(
  process.env.TOVIX_SERVICE_DATA || join(userDataFolder(), 'tovix-service'),
);
const maintainerEmail = process.env.TOVIX_MAINTAINER_EMAIL ?? '';
const control = process.env.TOVIX_SERVICE_CONTROL === '1';

let isEnding = false;

/** Two services on one folder would remove each other's unfinished uploads. */
const takeFolder = async (): Promise<void> => {
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  if (await requestSingleInstance(dataFolder, [], () => !isEnding)) return;
  throw new Error(
    `another one already works in ${dataFolder}. TOVIX_SERVICE_DATA may name another folder.`,
  );
};

try {
  await takeFolder();
  const service = await startService({ port, dataFolder, control, maintainerEmail });
  console.log(`Tovix service at ${service.address}`);

  const end = async () => {
    isEnding = true;
    await service.close();
    process.exit(0);
  };
  process.on('SIGTERM', end);
  process.on('SIGINT', end);
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  const reason = code === 'EADDRINUSE' ? `port ${port} is already in use.` : message;
  console.error(`The Tovix service could not start: ${reason}`);
  process.exit(1);
}
