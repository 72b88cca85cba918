// Builds what changed: the pages into dist/, the programs into out/.
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './setup.mjs';

const SOURCES = [
  'backend',
  'bridge',
  'common',
  'public',
  'service',
  'shell',
  'studio',
  'ui',
  'index.html',
  'studio.html',
  'vite.config.ts',
  'package-lock.json',
  'scripts/build.mjs',
];

const newest = (path) => {
  if (!existsSync(path)) return '';
  const facts = statSync(path);
  if (!facts.isDirectory()) return `${path} ${facts.mtimeMs} ${facts.size}\n`;
  return readdirSync(path)
    .filter((name) => !/\.test\.tsx?$/.test(name))
    .sort()
    .map((name) => newest(join(path, name)))
    .join('');
};

const shared = { bundle: true, absWorkingDir: root, logLevel: 'warning', target: 'es2023' };

/** How a program for Node is bundled, packages included. */
export const forNode = {
  ...shared,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  // Packages that were written for require() ask for it by name.
  banner: {
    js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
  },
  external: ['bufferutil', 'utf-8-validate'],
};

const buildPrograms = async () => {
  const esbuild = await import('esbuild');
  const [{ metafile }] = await Promise.all([
    esbuild.build({
      ...forNode,
      entryPoints: {
        main: 'backend/main.ts',
        service: 'service/main.ts',
        'project-disk-worker': 'backend/projects/project-disk-worker.ts',
        'sync-worker': 'backend/tools/sync-worker.ts',
      },
      outdir: 'out',
      // What the back-end imports later waits in files of its own, until its browser has started.
      splitting: true,
      chunkNames: 'parts/[name]-[hash]',
      metafile: true,
      // Node reads the whole map before the program starts.
      sourcemap: true,
      sourcesContent: false,
    }),
    esbuild.build({
      ...shared,
      entryPoints: { bridge: 'bridge/main.ts' },
      format: 'iife',
      minify: true,
      outdir: 'out',
    }),
  ]);
  removeOldParts(metafile);
};

/** The young ones may belong to a program that starts now, or to a build beside this one. */
const removeOldParts = ({ outputs }) => {
  for (const name of readdirSync(join(root, 'out/parts'))) {
    const part = `out/parts/${name}`;
    const isOld = statSync(join(root, part)).mtimeMs < Date.now() - 24 * 3600_000;
    if (isOld && !outputs[part]) rmSync(join(root, part), { force: true });
  }
};

const buildPages = async () => {
  const vite = await import('vite');
  await vite.build({ root, logLevel: 'warn' });
};

export const build = async ({ pages = true } = {}) => {
  const stamp = join(root, 'out/.built');
  const state = `${pages}\n${SOURCES.map((name) => newest(join(root, name))).join('')}`;
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  await Promise.all([buildPrograms(), pages && buildPages()]);
  writeFileSync(stamp, state);
};
