/*
 * Keeps a key in the desktop's keyring by running `dbus-send` and `secret-tool`. Storing gives
 * back a random ticket, and only that ticket together with the application's name finds the key
 * again.
 */
import { randomUUID } from 'node:crypto';
import { ask, outputOf } from '../programs.ts';
import type { KeyStore } from '../safe-storage.ts';

const ANSWER_MS = 60_000;

/** Where it is locked or was never made, storing would ask the user for a password out of the blue. */
const isOpen = async (): Promise<boolean> => {
  const question = [
    '--session',
    '--print-reply=literal',
    '--dest=org.freedesktop.secrets',
    '/org/freedesktop/secrets/aliases/default',
    'org.freedesktop.DBus.Properties.Get',
    'string:org.freedesktop.Secret.Collection',
    'string:Locked',
  ];
  const { code, output } = await ask('dbus-send', question, { timeoutMs: ANSWER_MS });
  // An exit code other than 0 counts as locked, so `keep` fails here and never gets as far as a
  // prompt.
  return code === 0 && /\bboolean false\b/.test(output);
};

/** The desktop's Secret Service. */
export const secretService = (name: string): KeyStore => ({
  keep: async (key) => {
    if (!(await isOpen())) throw new Error('The keyring is locked');
    const ticket = randomUUID();
    const args = ['store', `--label=${name}`, 'application', name, 'key', ticket];
    // The key goes in as input and not among the arguments, in hex because `recall` reads the
    // answer as text and trims it.
    await outputOf('secret-tool', args, { input: key.toString('hex'), timeoutMs: ANSWER_MS });
    return ticket;
  },
  recall: async (ticket, timeoutMs) => {
    const args = ['lookup', 'application', name, 'key', ticket];
    return Buffer.from((await outputOf('secret-tool', args, { timeoutMs })).trim(), 'hex');
  },
});
