/*
 * Keeps one email and password pair in an encrypted file and gives the password out only once
 * userPresence has resolved. Status, load, save and forget share one promise queue, so each works
 * on the file as the call before it left it. The trimmed, lower-cased email is the key: a lookup
 * for another address finds nothing, while a save for one replaces the record.
 */
import { rmSync } from 'node:fs';
import type { SavedPassword } from '../../common/bridge/sign-in.ts';
import { isValidEmail } from '../../common/email.ts';
import { isRecord } from '../../common/record.ts';
import type { Desktop, SafeStorage } from '../../shell/types.ts';
import { readPrivate, writePrivate } from './private-file.ts';

const MAX_BYTES = 16_384;
const UNAVAILABLE = 'Secure password saving is unavailable.';

const isPassword = (value: unknown): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= 128;

const keyOf = (email: unknown): string => {
  // Runs inside the queued work, so a bad email rejects the returned promise instead of throwing
  // at the caller.
  if (!isValidEmail(email)) throw new Error('Invalid email.');
  return email.trim().toLowerCase();
};

export interface PasswordStoreOptions {
  safeStorage: SafeStorage;
  file: string;
  platform: NodeJS.Platform;
  userPresence: Desktop['userPresence'];
}

/** One saved password, filled in only after the user showed to be there. */
export const createPasswordStore = (options: PasswordStoreOptions) => {
  const { safeStorage, file, platform, userPresence } = options;
  let queue: Promise<unknown> = Promise.resolve();

  /** Calls run one after another: a prompt holds back what was asked for later. */
  const inTurn = <T>(email: unknown, work: (key: string) => T | Promise<T>): Promise<T> => {
    const result = queue.then(() => work(keyOf(email)));
    // Only the tail of the queue swallows the failure; the caller still gets it through result.
    // Without this, one rejected call would make every later one fail unrun.
    queue = result.catch(() => {});
    return result;
  };

  const available = (): boolean =>
    (platform === 'darwin' || platform === 'win32') &&
    userPresence !== null &&
    safeStorage.available();

  const confirmed = async (): Promise<boolean> => {
    try {
      // With userPresence null this call is skipped and would count as confirmed, so load has to
      // check available() first.
      await userPresence?.('fill your saved Tovix password');
      return true;
    } catch {
      return false;
    }
  };

  const read = (): SavedPassword => {
    const stored = readPrivate(safeStorage, file, MAX_BYTES);
    if (!isRecord(stored) || stored.version !== 1 || !isPassword(stored.password))
      throw new Error('Invalid saved password.');
    const email = keyOf(stored.email);
    if (email !== stored.email) throw new Error('Invalid saved password.');
    return { email, password: stored.password };
  };

  const readFor = (key: string): SavedPassword | null => {
    try {
      const saved = read();
      return saved.email === key ? saved : null;
    } catch {
      // A missing, unreadable or malformed record all look like no saved password here; forget
      // calls read itself because it has to tell them apart.
      return null;
    }
  };

  return {
    available,

    status: (email: string, password?: string) =>
      inTurn(email, (key) => {
        const saved = available() ? readFor(key) : null;
        return { saved: saved !== null, matches: saved !== null && saved.password === password };
      }),

    /** Asks before it looks, so that the prompt does not tell whether a password is there. */
    load: (email: string) =>
      inTurn(email, async (key) => (available() && (await confirmed()) ? readFor(key) : null)),

    save: ({ email, password, consent }: SavedPassword & { consent: boolean }) =>
      inTurn(email, (key): { saved: true } => {
        if (consent !== true || !isPassword(password))
          throw new Error('Password saving was not approved.');
        if (!available()) throw new Error(UNAVAILABLE);
        writePrivate(safeStorage, file, { version: 1, email: key, password });
        return { saved: true };
      }),

    forget: (email: string) =>
      inTurn(email, (key) => {
        if (!available()) throw new Error(UNAVAILABLE);
        try {
          if (read().email !== key) return { removed: false };
          rmSync(file);
          return { removed: true };
        } catch (error) {
          // No file means nothing to remove, which is an ordinary answer; a record that cannot be
          // read stays in place and is reported as an error.
          if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { removed: false };
          throw new Error('Could not remove the saved password.');
        }
      }),
  };
};
