// Runs the Tovix service of this machine alone: as built, or from its source before any build.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const inProject = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

const built = inProject('out/service.js');
const command = existsSync(built) ? [built] : ['--import', 'tsx/esm', inProject('service/main.ts')];

const service = spawn(process.execPath, command, { stdio: 'inherit', cwd: inProject('.') });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => service.kill(signal));
service.on('exit', (code) => process.exit(code ?? 1));
