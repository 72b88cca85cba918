// npm test: set-up, build, types and lint, unit tests, then the real application.
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from './build.mjs';
import { root, setUp } from './setup.mjs';

const started = Date.now();
const folder = mkdtempSync(join(tmpdir(), 'tovix-results-'));
const totals = { passed: 0, failed: 0 };

const run = (title, program, args) =>
  new Promise((resolve) => {
    console.log(`\n${title}`);
    const child = spawn(program, args, { cwd: root, stdio: 'inherit' });
    child.on('close', (code) => resolve(code === 0));
  });

const step = async (title, program, args) => {
  totals[(await run(title, program, args)) ? 'passed' : 'failed'] += 1;
};

const suite = async (title, config) => {
  const results = join(folder, `${config}.json`);
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${results}`];
  const vitest = join(root, 'node_modules/vitest/vitest.mjs');
  const fine = await run(title, process.execPath, [
    vitest,
    'run',
    '--config',
    config,
    ...reporters,
  ]);
  let counted = { numPassedTests: 0, numFailedTests: 0 };
  try {
    counted = JSON.parse(readFileSync(results, 'utf8'));
  } catch {
    console.log('The tests left no results.');
  }
  totals.passed += counted.numPassedTests;
  // A file that does not load fails without a failed test.
  totals.failed += counted.numFailedTests || (fine ? 0 : 1);
};

setUp();
await build();
await step('Types and lint', process.execPath, [join(root, 'scripts/check.mjs')]);
await suite('Unit tests', 'vitest.config.ts');
await suite('The application', 'vitest.app.config.ts');
rmSync(folder, { recursive: true, force: true });

console.log(`\nIn ${Math.round((Date.now() - started) / 1000)} s:`);
console.log(`${totals.passed} passed, ${totals.failed} failed`);
process.exit(totals.failed === 0 && totals.passed > 0 ? 0 : 1);
