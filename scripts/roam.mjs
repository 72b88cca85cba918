// npm run roam -- PRODUCT [SEED] [MINUTES]: works at random in the real window until something is found.
// With `--base FOLDER` that checkout's application and service are tried. tests/roaming/ has the players.
import { spawnSync } from 'node:child_process';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root, setUp } from './setup.mjs';

const args = process.argv.slice(2);
const at = args.indexOf('--base');
const [, folder] = at < 0 ? [] : args.splice(at, 2);
const base = folder ? resolve(process.env.INIT_CWD ?? '.', folder) : root;

setUp();
const { build } = await import(pathToFileURL(join(base, 'scripts/build.mjs')));
await build();
const tsx = pathToFileURL(join(root, 'node_modules/tsx/dist/esm/index.mjs')).href;
const { status } = spawnSync(
  process.execPath,
  ['--import', tsx, join(root, 'tests/roaming/main.ts'), ...args],
  // What takes longer than this in so small a film does not come any more.
  { cwd: base, stdio: 'inherit', env: { TOVIX_TEST_PATIENCE_MS: '30000', ...process.env } },
);
process.exitCode = status ?? 1;
