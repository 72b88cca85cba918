// Installs what a fresh machine lacks. Runs before any package is there: Node's own modules only.
import { execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

const stop = (text) => {
  console.error(text);
  process.exit(1);
};

/**
 * Compares numbers, not text: 20.18 is refused, 20.19 and 22.0 pass.
 */
const requireNode = () => {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Tovix needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
};

/**
 * A hash of the lock file decides whether npm has to run. The stamp lies in node_modules, so
 * deleting that folder also brings a new install.
 */
const installPackages = () => {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = join(root, 'node_modules', '.installed-lock');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log('Installing packages…');
  const args = ['install', '--no-save', '--no-audit', '--no-fund', '--loglevel=error'];
  // On Windows npm is a command script, which needs a shell to start.
  const { status } = spawnSync('npm', args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  // The status is null when npm could not be started, which counts as a failure too. The stamp is
  // written only after a success, so a failed install is tried again next time.
  if (status !== 0) stop('The packages could not be installed.');
  writeFileSync(stamp, wanted);
};

const browsers = JSON.parse(readFileSync(join(root, 'shell/browsers.json'), 'utf8'));

// Each program, the names it may have, and the package that brings it on each system.
const PROGRAMS = [
  { names: ['ffmpeg'], linux: 'ffmpeg', darwin: 'ffmpeg', win32: 'Gyan.FFmpeg' },
  {
    names: browsers.names,
    places: browsers.places,
    setting: 'TOVIX_BROWSER',
    linux: 'chromium',
    darwin: 'google-chrome',
    win32: 'Google.Chrome',
  },
  { names: ['zenity'], linux: 'zenity' },
  // Writes down what is said in the footage.
  { names: ['pocketsphinx_batch'], linux: 'pocketsphinx pocketsphinx-en-us' },
  // Runs what is in companions/.
  { names: ['python3'], linux: 'python3', darwin: 'python' },
  { names: ['python'], win32: 'Python.Python.3.13' },
];

const INSTALL = {
  linux: 'apt-get install -y --no-install-recommends',
  darwin: 'brew install',
  win32: 'winget install',
};

/**
 * Tries the plain name and the name with .exe on every system; the file only has to exist. PATH is
 * split as on the running system, whatever system is asked about.
 */
const onPath = (name) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .some((folder) => ['', '.exe'].some((ending) => existsSync(join(folder, name + ending))));

/**
 * Any non-empty value of the setting is enough; whether a program lies there is not looked up.
 */
const isThere = ({ names, places = {}, setting }, system) =>
  Boolean(setting && process.env[setting]) ||
  names.some(onPath) ||
  (places[system] ?? []).some((place) => existsSync(place));

/** The packages that a system lacks, and the one command that installs them; null: none. */
export const whatIsMissing = (system = process.platform) => {
  // A program without a package for the system is left out, so zenity is asked for on Linux alone.
  // On a platform that no entry names, the list is empty and the answer null.
  const packages = PROGRAMS.filter((program) => program[system] && !isThere(program, system)).map(
    (program) => program[system],
  );
  return packages.length > 0
    ? { packages, command: `${INSTALL[system]} ${packages.join(' ')}` }
    : null;
};

const installPrograms = () => {
  const missing = whatIsMissing();
  if (!missing) return;
  const { packages, command } = missing;
  const isLinux = process.platform === 'linux';
  // getuid does not exist on Windows, so the test for Linux must come first.
  if (!isLinux || process.getuid() !== 0 || !onPath('apt-get'))
    stop(
      `Tovix needs ${packages.join(', ')}. Install with:\n  ${isLinux ? 'sudo ' : ''}${command}`,
    );
  console.log(`Installing ${packages.join(', ')}…`);
  const options = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  try {
    execFileSync('apt-get', ['update', '-qq'], options);
    // Drops apt-get itself; splitting at spaces also turns 'pocketsphinx pocketsphinx-en-us' into
    // two arguments.
    execFileSync('apt-get', command.split(' ').slice(1), options);
  } catch {
    stop(`This command failed; try it by hand:\n  ${command}`);
  }
};

/**
 * Runs synchronously and ends the process on failure, so once it returns a caller may import
 * installed packages, as service.mjs does with tsx.
 */
export const setUp = () => {
  requireNode();
  installPackages();
  installPrograms();
};
