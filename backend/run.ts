import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** How this process runs and where its folders are; settled before anything else loads. */
export interface Run {
  isPackaged: boolean;
  isDev: boolean;
  folders: Folders;
}

export interface Folders {
  /** Holds `dist`, the pages. */
  application: string;
  /** Holds the programs that ship beside the application. */
  resources: string;
  userData: string;
  /** Holds the key to what is stored encrypted: a copy of the user data alone opens none of it. */
  keys: string;
  downloads: string;
  desktop: string;
  /** Holds other makers' applications, on macOS. */
  applications: string;
  temp: string;
}

type Environment = Record<string, string | undefined>;

const systemUserData = (environment: Environment, platform: NodeJS.Platform): string => {
  if (platform === 'darwin') return join(homedir(), 'Library/Application Support/Tovix');
  if (platform === 'win32') return join(environment.APPDATA || homedir(), 'Tovix');
  return join(environment.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Tovix');
};

/** On this computer only: neither synchronized nor among the settings that people copy. */
const systemKeys = (environment: Environment, platform: NodeJS.Platform): string => {
  if (platform === 'darwin') return join(homedir(), 'Library/Preferences/Tovix');
  if (platform === 'win32') return join(environment.LOCALAPPDATA || homedir(), 'Tovix');
  return join(environment.XDG_STATE_HOME || join(homedir(), '.local/state'), 'Tovix');
};

/** The project's folder, from the built file as well as from the sources. */
const applicationFolder = (): string => {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder)
    folder = dirname(folder);
  return folder;
};

export const describeRun = (
  environment: Environment = process.env,
  platform: NodeJS.Platform = process.platform,
): Run => {
  const isPackaged = environment.TOVIX_PACKAGED === '1';
  const isDev = environment.NODE_ENV === 'development' || !isPackaged;
  const application = applicationFolder();
  const override = isDev ? environment.TOVIX_DEV_USER_DATA : undefined;
  return {
    isPackaged,
    isDev,
    folders: {
      application,
      resources: join(application, 'resources'),
      userData: override ? resolve(override) : systemUserData(environment, platform),
      // Beside an installed Tovix each keeps its own key, and with it its sign-in.
      keys: override ? `${resolve(override)}-keys` : systemKeys(environment, platform),
      downloads: join(homedir(), 'Downloads'),
      desktop: join(homedir(), 'Desktop'),
      applications: '/Applications',
      temp: tmpdir(),
    },
  };
};

export const run = describeRun();
