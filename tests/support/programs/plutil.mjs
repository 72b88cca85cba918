import { readFileSync, writeFileSync } from 'node:fs';
import { args, refuse } from './program.mjs';

/** Changes a member of a property list, which is JSON here. */

const [action, member, type, text, file] = args;
const values = {
  '-string': () => text,
  '-bool': () => text === 'YES',
  '-json': () => JSON.parse(text),
};
if (action !== '-replace' || !values[type] || args.length !== 5) refuse('usage');
const facts = JSON.parse(readFileSync(file, 'utf8'));
writeFileSync(file, JSON.stringify({ ...facts, [member]: values[type]() }));
