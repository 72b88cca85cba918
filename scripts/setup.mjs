// Installs what a fresh machine lacks. Runs before any package is there: Node's own modules only.
import { execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

const stop = (text) => {
  console.error(text);
  process.exit(1);
};

const requireNode = () => {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Tovix needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
};

const installPackages = () => {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = join(root, 'node_modules', '.installed-lock');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log('Installing packages…');
  const args = ['install', '--no-save', '--no-audit', '--no-fund', '--loglevel=error'];
  const { status } = spawnSync('npm', args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) stop('The packages could not be installed.');
  writeFileSync(stamp, wanted);
};

const onPath = (name) =>
  spawnSync(process.platform === 'win32' ? 'where' : 'which', [name], { stdio: 'ignore' })
    .status === 0;

// Each program, the names it may have, and the Debian package that brings it.
const PROGRAMS = [
  { names: ['ffmpeg'], package: 'ffmpeg' },
  {
    names: [
      'chromium',
      'chromium-browser',
      'google-chrome-stable',
      'google-chrome',
      'microsoft-edge',
    ],
    package: 'chromium',
  },
  { names: ['zenity'], package: 'zenity' },
];

const installPrograms = () => {
  if (process.platform !== 'linux') return;
  const chosen = process.env.TOVIX_BROWSER;
  const missing = PROGRAMS.filter(
    (program) => !program.names.some(onPath) && !(chosen && program.package === 'chromium'),
  ).map((program) => program.package);
  if (missing.length === 0) return;
  const command = `apt-get install -y --no-install-recommends ${missing.join(' ')}`;
  if (process.getuid() !== 0 || !onPath('apt-get'))
    stop(`Tovix needs ${missing.join(', ')}. Install with:\n  sudo ${command}`);
  console.log(`Installing ${missing.join(', ')}…`);
  const options = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  try {
    execFileSync('apt-get', ['update', '-qq'], options);
    execFileSync('apt-get', command.split(' ').slice(1), options);
  } catch {
    stop(`This command failed; try it by hand:\n  ${command}`);
  }
};

export const setUp = () => {
  requireNode();
  installPackages();
  installPrograms();
};
