// Starts the service and the application as processes, and ends them together.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { root } from './setup.mjs';

const USUAL_ADDRESS = `http://localhost:${process.env.TOVIX_SERVICE_PORT || 4780}`;

const answers = (address) =>
  fetch(`${address}/health`, { signal: AbortSignal.timeout(2000) })
    .then((response) => response.json())
    .then(
      ({ ok }) => ok === true,
      () => false,
    );

const spawnService = () => {
  const service = spawn(process.execPath, [join(root, 'out/service.js')], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  service.stdout.pipe(process.stdout);
  const listens = new Promise((resolve) => {
    let text = '';
    service.once('exit', () => resolve(null));
    service.stdout.on('data', (chunk) => {
      text += chunk;
      const found = /^Tovix service at (\S+)$/m.exec(text);
      if (found) resolve(found[1]);
    });
  });
  return { service, listens };
};

const LOOK_AFTER_IT_MS = 2000;

/**
 * The service to use: a named one, one that runs already, or one started here. One that another
 * start of Tovix runs may end with it; then this start runs its own.
 */
export const startService = async () => {
  if (process.env.TOVIX_SERVICE_URL)
    return { address: process.env.TOVIX_SERVICE_URL, stop: () => {} };
  let own = null;
  let address = USUAL_ADDRESS;
  if (!(await answers(USUAL_ADDRESS))) {
    own = spawnService();
    address = await own.listens;
    if (!address) {
      // The service has said why.
      console.error('TOVIX_SERVICE_PORT may name another port, TOVIX_SERVICE_URL another service.');
      process.exit(1);
    }
  }
  const watch = setInterval(async () => {
    const runs = own && own.service.exitCode === null && own.service.signalCode === null;
    if (!runs && !(await answers(address))) own = spawnService();
  }, LOOK_AFTER_IT_MS);
  return {
    address,
    stop: () => {
      clearInterval(watch);
      own?.service.kill('SIGTERM');
    },
  };
};

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** Each file on a drive that sleeps keeps one busy: the usual four would soon read nothing else. */
const FILE_THREADS = '64';

export const startApplication = ({ address, args = [], env = {} }) => {
  const headless = process.env.TOVIX_HEADLESS === '1' || !hasDisplay();
  if (headless && process.env.TOVIX_HEADLESS !== '1')
    console.log('There is no display here: Tovix runs without a visible window.');
  return spawn(process.execPath, ['--enable-source-maps', join(root, 'out/main.js'), ...args], {
    stdio: 'inherit',
    env: {
      ...process.env,
      TOVIX_SERVICE_URL: address,
      UV_THREADPOOL_SIZE: FILE_THREADS,
      ...(headless ? { TOVIX_HEADLESS: '1' } : {}),
      ...env,
    },
  });
};

/** This process lives as long as the application; signals reach the application first. */
export const endWith = (application, ...stops) => {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
    process.on(signal, () => application.kill(signal));
  application.once('exit', (code) => {
    for (const stop of stops) stop();
    process.exitCode = code ?? 1;
  });
};
