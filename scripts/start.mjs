// npm start: everything from a fresh checkout to the open window.
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';
import { endWith, startApplication, startService } from './run.mjs';
import { setUp } from './setup.mjs';

setUp();
await build();
const { address, stop } = await startService();
const application = startApplication({
  address,
  args: process.argv.slice(2),
  env: {
    TOVIX_PACKAGED: '1',
    // What the system starts when a link of Tovix is clicked.
    TOVIX_LINK_COMMAND: JSON.stringify([process.execPath, fileURLToPath(import.meta.url)]),
  },
});
endWith(application, stop);
