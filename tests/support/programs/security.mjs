/*
 * Adds a password by a command that comes on standard input, or prints the one kept for a service
 * and account. Both together are the key in the state, so a second item for the same pair is
 * refused with code 45, and a search for an absent one with 44.
 */
import { args, input, keep, optionsIn, refuse, state } from './program.mjs';

/** The Keychain: items by service and account. */

const itemOf = (options) => `${options['-s']} / ${options['-a']}`;

/** Words of a line, where quotes hold several together. */
const wordsIn = (line) =>
  [...line.matchAll(/"((?:\\.|[^"\\])*)"|(\S+)/g)].map(([, quoted, plain]) =>
    quoted === undefined ? plain : quoted.replace(/\\(.)/g, '$1'),
  );

const [command, ...rest] = args;
if (command === '-i') {
  const [action, ...given] = wordsIn(input());
  if (action !== 'add-generic-password') refuse(`unknown command ${action}`);
  const options = optionsIn(given, ['-a', '-s', '-w']);
  if (state[itemOf(options)]) refuse('The specified item already exists in the keychain.', 45);
  state[itemOf(options)] = options['-w'];
  keep();
} else if (command === 'find-generic-password' && rest.at(-1) === '-w') {
  // The closing `-w` has no value here, so it is cut off before the options are read in pairs.
  const item = itemOf(optionsIn(rest.slice(0, -1), ['-a', '-s']));
  if (!state[item]) refuse('The specified item could not be found in the keychain.', 44);
  console.log(state[item]);
} else refuse('usage', 2);
