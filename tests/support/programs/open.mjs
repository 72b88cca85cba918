/*
 * Refuses an absolute path where nothing exists; otherwise keeps all its arguments as `opened`.
 */
import { existsSync } from 'node:fs';
import { args, keep, refuse, state } from './program.mjs';

/** Notes what was opened. */

const target = args.at(-1);
if (target.startsWith('/') && !existsSync(target)) refuse(`The file ${target} does not exist.`);
state.opened = args;
keep();
