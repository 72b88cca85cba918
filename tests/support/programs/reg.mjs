import { args, keep, refuse, state } from './program.mjs';

/** The registry: values by key and name; the default one has no name. */

const [command, key, ...rest] = args;
const name = rest[0] === '/ve' ? '' : rest[1];
const [type, kind, option, data, force] = rest.slice(rest[0] === '/ve' ? 1 : 2);
const isWhole = type === '/t' && kind === 'REG_SZ' && option === '/d' && data !== undefined;
if (command !== 'add' || !isWhole || force !== '/f') refuse('ERROR: Invalid syntax.');
if (!key.startsWith('HKCU\\')) refuse('ERROR: Access is denied.');
state[key] = { ...state[key], [name]: data };
keep();
