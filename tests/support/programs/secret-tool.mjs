import { args, input, keep, refuse, state } from './program.mjs';

/** The Secret Service: items by their attributes, given as names and values in turn. */

const [command, ...rest] = args;
const attributes = rest.filter((arg) => !arg.startsWith('--label='));
const item = attributes.join(' / ');
if (attributes.length === 0 || attributes.length % 2 !== 0) refuse('usage', 2);

if (command === 'store') {
  if (attributes.length === rest.length) refuse('must specify a label for the new item', 2);
  state[item] = input();
  keep();
} else if (command === 'lookup') {
  if (!state[item]) process.exit(1);
  process.stdout.write(state[item]);
} else refuse('usage', 2);
