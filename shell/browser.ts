import { type ChildProcess, spawn } from 'node:child_process';
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { hostname } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import browsers from './browsers.json' with { type: 'json' };
import { connectDevtools, type Devtools } from './devtools.ts';

/** Finds and starts the browser that draws the windows. */

export interface BrowserOptions {
  /** Under which the desktop groups the windows. */
  name: string;
  /** Where the browser keeps its profile, the pages' storage among it. */
  profile: string;
  /** The host name under which the pages see the shell's server, and its real port. */
  host: string;
  port: number;
  headless: boolean;
  /** Opens a debugging port on loopback; 0: any, written to the profile's DevToolsActivePort. */
  devtoolsPort?: number;
}

export interface Browser {
  devtools: Devtools;
  process: ChildProcess;
  /** Opens one more application window in the running browser. */
  openWindow: (address: string, width: number, height: number) => void;
}

const usualPlaces: Partial<Record<NodeJS.Platform, string[]>> = browsers.places;

const isProgram = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

export const findBrowser = (): string => {
  const { TOVIX_BROWSER: named, PATH = '' } = process.env;
  if (named && !isProgram(named)) throw new Error(`TOVIX_BROWSER is no program: ${named}`);
  if (named) return named;
  const folders = PATH.split(delimiter).filter(Boolean);
  const found = [
    ...browsers.names.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...(usualPlaces[process.platform] ?? []),
  ].find(isProgram);
  if (!found) throw new Error('No Chromium was found. Install Chromium and start again.');
  return found;
};

const OFF = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'AutofillServerCommunication',
  'DialMediaRouteProvider',
  'GlobalMediaControls',
  'HardwareMediaKeyHandling',
  'InterestFeedContentSuggestions',
  'CertificateTransparencyComponentUpdater',
  'LocalNetworkAccessChecks',
  'NetworkTimeServiceQuerying',
  'PrivacySandboxSettings4',
];

/** A port that no browser connects to: what it would still ask its maker for never leaves it. */
const NOWHERE = 'http://127.0.0.1:9/';

const flagsFor = ({
  name,
  profile,
  host,
  port,
  headless,
  devtoolsPort,
}: BrowserOptions): string[] => [
  `--user-data-dir=${profile}`,
  `--class=${name}`,
  `--host-resolver-rules=MAP ${host} 127.0.0.1:${port}, MAP *.${host} 127.0.0.1:${port}`,
  `--disable-features=${OFF.join(',')}`,
  // The last saves of a page that is being left need it.
  '--enable-features=SharedArrayBuffer',
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  `--component-updater=url-source=${NOWHERE}`,
  `--gaia-url=${NOWHERE}`,
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-quic',
  '--disable-sync',
  '--metrics-recording-only',
  '--no-pings',
  '--no-service-autorun',
  '--password-store=basic',
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-backgrounding-occluded-windows',
  '--disable-popup-blocking',
  '--disable-print-preview',
  '--disable-spell-checking',
  // Tidying an idle page's memory frees little of ours, and held it up for up to 200 ms.
  '--js-flags=--no-memory-reducer',
  ...(headless ? ['--headless=new', '--screen-info={1920x1080}'] : []),
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ...(devtoolsPort === undefined ? [] : [`--remote-debugging-port=${devtoolsPort}`]),
];

/** What the browser would otherwise offer on its own: saved passwords, filled forms, translations. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  browser: { enable_spellchecking: false },
};

/** Left by a crash, and then the machine got another name: the browser would never start again. */
const removeForeignLock = (profile: string): void => {
  const lock = join(profile, 'SingletonLock');
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is none.
  }
};

/** Read at the profile's first start; later the browser keeps them itself. */
const prepareProfile = (profile: string): void => {
  const file = join(profile, 'Default/Preferences');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  if (!existsSync(file)) writeFileSync(file, JSON.stringify(PREFERENCES));
  rmSync(join(profile, 'DevToolsActivePort'), { force: true });
  removeForeignLock(profile);
};

export const startBrowser = (
  options: BrowserOptions & { address: string; width: number; height: number },
): Browser => {
  const program = findBrowser();
  prepareProfile(options.profile);
  const flags = flagsFor(options);
  const windowFlags = (address: string, width: number, height: number) => [
    `--app=${address}`,
    `--window-size=${width},${height}`,
  ];
  const browser = spawn(
    program,
    [
      ...flags,
      '--remote-debugging-pipe',
      ...windowFlags(options.address, options.width, options.height),
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const [, , , input, output] = browser.stdio;
  return {
    devtools: connectDevtools(input as Writable, output as Readable),
    process: browser,
    openWindow: (address, width, height) => {
      spawn(program, [...flags, ...windowFlags(address, width, height)], { stdio: 'ignore' });
    },
  };
};
