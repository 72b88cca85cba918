// Types, lint and floors, side by side: a folder's own project says where its code may run.
import { spawn } from 'node:child_process';
import { setUp } from './setup.mjs';

// After the setup, starts the type checks, the linter and the floors script together, and exits
// with 1 if any of them failed.
setUp();

const projects = ['common', 'node', 'page', 'tests'];
const commands = [
  ...projects.map((name) => ['node_modules/.bin/tsc', '-p', `tsconfig.${name}.json`]),
  ['node_modules/.bin/biome', 'check', '--error-on-warnings'],
  ['node', 'scripts/floors.mjs'],
];

const run = ([program, ...args]) =>
  new Promise((resolve) => {
    const child = spawn(program, args, {
      shell: process.platform === 'win32',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    // Output is held back and printed for failed commands, so that parallel ones do not mix.
    let output = '';
    child.stdout.on('data', (chunk) => {
      output += chunk;
    });
    child.stderr.on('data', (chunk) => {
      output += chunk;
    });
    // Unlike exit, close comes after both pipes have ended, so the output is complete.
    child.on('close', (code) => {
      if (code !== 0) console.log(`${program} ${args.join(' ')}\n${output}`);
      resolve(code === 0);
    });
  });

const results = await Promise.all(commands.map(run));
if (results.includes(false)) process.exit(1);
