// npm test: set-up, build, types and lint, then all tests, those on the real application included.
// npm test -- FILE: only the tests of the files whose paths hold that text, on a new build as well.
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from './build.mjs';
import { root, setUp } from './setup.mjs';

const run = (title, program, ...args) =>
  new Promise((resolve) => {
    console.log(`\n${title}`);
    const child = spawn(process.execPath, [join(root, program), ...args], {
      cwd: root,
      stdio: 'inherit',
    });
    child.on('close', (code) => resolve(code === 0));
  });

const countTests = (results) => {
  try {
    return JSON.parse(readFileSync(results, 'utf8'));
  } catch {
    console.log('The tests left no results.');
    return { numPassedTests: 0, numFailedTests: 0 };
  }
};

const files = process.argv.slice(2);
setUp();
if (files.length > 0) {
  await build();
  process.exit((await run('Tests', 'node_modules/vitest/vitest.mjs', 'run', ...files)) ? 0 : 1);
}

const started = Date.now();
const [areSourcesFine] = await Promise.all([run('Types and lint', 'scripts/check.mjs'), build()]);
const folder = mkdtempSync(join(tmpdir(), 'tovix-results-'));
const results = join(folder, 'results.json');
const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${results}`];
const areTestsFine = await run('Tests', 'node_modules/vitest/vitest.mjs', 'run', ...reporters);
const { numPassedTests, numFailedTests } = countTests(results);
rmSync(folder, { recursive: true, force: true });

const passed = numPassedTests + (areSourcesFine ? 1 : 0);
// A file that does not load fails without a failed test.
const failed = (numFailedTests || (areTestsFine ? 0 : 1)) + (areSourcesFine ? 0 : 1);
console.log(`\nIn ${Math.round((Date.now() - started) / 1000)} s:`);
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);
