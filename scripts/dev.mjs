// npm run dev: the development run, with pages that follow their sources.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { build } from './build.mjs';
import { endWith, startApplication, startService } from './run.mjs';
import { root, setUp } from './setup.mjs';

// Builds the programs without pages, then starts Vite, the service and the application in that
// order, and hands all three to endWith.
setUp();
await build({ pages: false });
const pages = spawn(join(root, 'node_modules/.bin/vite'), ['--port', '5173', '--strictPort'], {
  cwd: root,
  stdio: ['ignore', 'pipe', 'inherit'],
  shell: process.platform === 'win32',
});
// Vite's first output is the sign to go on; until then nothing else starts.
await new Promise((resolve) => pages.stdout.once('data', resolve));
const { address, stop } = await startService();
const application = startApplication({
  address,
  args: process.argv.slice(2),
  env: { NODE_ENV: 'development' },
});
endWith(application, stop, () => pages.kill('SIGTERM'));
