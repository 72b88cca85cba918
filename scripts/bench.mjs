// npm run bench: ratios against a bare baseline, each taken in one run.
import { spawnSync } from 'node:child_process';
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { build, forNode } from './build.mjs';
import { root, setUp } from './setup.mjs';

setUp();
await build();
// Bundles of benchmarks since renamed or deleted would otherwise stay there.
rmSync(join(root, 'out/bench'), { recursive: true, force: true });
/**
 * Loaded only here, since a static import would run before setUp.
 */
const { build: bundle } = await import('esbuild');
await bundle({
  ...forNode,
  external: [...forNode.external, 'playwright-core', 'vite'],
  entryPoints: readdirSync(join(root, 'scripts/bench')).map((name) => `scripts/bench/${name}`),
  outdir: 'out/bench',
});
const args = [join(root, 'out/bench/run.js'), ...process.argv.slice(2)];
const { status } = spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' });
// The status is null when a signal ended the child; that must count as failure too.
process.exitCode = status ?? 1;
