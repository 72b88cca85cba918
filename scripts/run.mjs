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

/** The address of the service: a named one, one that runs already, or one started here. */
export const startService = async () => {
  if (process.env.TOVIX_SERVICE_URL) return { address: process.env.TOVIX_SERVICE_URL };
  if (await answers(USUAL_ADDRESS)) return { address: USUAL_ADDRESS };
  const service = spawn(process.execPath, [join(root, 'out/service.js')], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const address = await new Promise((resolve) => {
    let text = '';
    // It has said why.
    const giveUp = () => {
      console.error('TOVIX_SERVICE_PORT may name another port, TOVIX_SERVICE_URL another service.');
      process.exit(1);
    };
    service.once('exit', giveUp);
    service.stdout.on('data', (chunk) => {
      process.stdout.write(chunk);
      text += chunk;
      const found = /^Tovix service at (\S+)$/m.exec(text);
      if (!found) return;
      service.off('exit', giveUp);
      resolve(found[1]);
    });
  });
  return { address, service };
};

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

export const startApplication = ({ address, args = [], env = {} }) => {
  const headless = process.env.TOVIX_HEADLESS === '1' || !hasDisplay();
  if (headless && process.env.TOVIX_HEADLESS !== '1')
    console.log('There is no display here: Tovix runs without a visible window.');
  return spawn(process.execPath, ['--enable-source-maps', join(root, 'out/main.js'), ...args], {
    stdio: 'inherit',
    env: {
      ...process.env,
      TOVIX_SERVICE_URL: address,
      ...(headless ? { TOVIX_HEADLESS: '1' } : {}),
      ...env,
    },
  });
};

/** This process lives as long as the application; signals reach the application first. */
export const endWith = (application, ...others) => {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
    process.on(signal, () => application.kill(signal));
  application.once('exit', (code) => {
    for (const other of others) other?.kill('SIGTERM');
    process.exitCode = code ?? 1;
  });
};
