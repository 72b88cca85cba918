import { randomUUID } from 'node:crypto';
import { outputOf } from '../programs.ts';
import type { KeyStore } from '../safe-storage.ts';

const ANSWER_MS = 60_000;

/** The user's Keychain. */
export const keychain = (name: string): KeyStore => ({
  keep: async (key) => {
    const ticket = randomUUID();
    // As a command on its input: among the arguments everybody on the computer could read the key.
    const service = name.replace(/["\\]/g, '\\$&');
    const command = `add-generic-password -a ${ticket} -s "${service}" -w ${key.toString('hex')}\n`;
    await outputOf('security', ['-i'], { input: command, timeoutMs: ANSWER_MS });
    return ticket;
  },
  recall: async (ticket, timeoutMs) => {
    const args = ['find-generic-password', '-a', ticket, '-s', name, '-w'];
    return Buffer.from((await outputOf('security', args, { timeoutMs })).trim(), 'hex');
  },
});
