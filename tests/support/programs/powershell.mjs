import { args, input, keep, refuse, state } from './program.mjs';

/** Does what the few scripts do that the application has; it cannot run others. */

const encoded = args[args.indexOf('-EncodedCommand') + 1];
if (!args.includes('-EncodedCommand') || !args.includes('-STA')) refuse('usage');
const script = Buffer.from(encoded, 'base64').toString('utf16le');
const sent = input();
// biome-ignore lint/suspicious/noControlCharactersInRegex: the console has letters of its own
if (/[^\x00-\x7f]/.test(sent)) refuse('The input came in damaged');

/** Names that no file has there. */
const IMPOSSIBLE = /["|<>*?\n]/;

const showDialog = () => {
  const asked = JSON.parse(sent);
  const parts = asked.filter ? asked.filter.split('|') : [];
  if (parts.length % 2 !== 0) refuse('The filter is not valid');
  state.shown = asked;
  keep();
  if (!state.chosen) return '';
  if (state.chosen.some((path) => IMPOSSIBLE.test(path))) refuse('There is no such file');
  return Buffer.from(state.chosen.join('|')).toString('base64');
};

/** Opens only what this user encrypted. */
const MARK = Buffer.from('protected for this user:');

const protect = () => Buffer.concat([MARK, Buffer.from(sent, 'base64').reverse()]);
const unprotect = () => {
  const bytes = Buffer.from(sent, 'base64');
  if (!bytes.subarray(0, MARK.length).equals(MARK)) refuse('Key not valid for use');
  return Buffer.from(bytes.subarray(MARK.length)).reverse();
};

if (script.includes('::Protect(')) process.stdout.write(protect().toString('base64'));
else if (script.includes('::Unprotect(')) process.stdout.write(unprotect().toString('base64'));
else if (script.includes('OpenFileDialog')) process.stdout.write(showDialog());
else refuse('An unknown script');
