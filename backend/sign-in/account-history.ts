/*
 * Keeps up to five e-mail addresses in a private file through the system's safe storage. Reading
 * gives an empty list if anything is missing or malformed, and remembering starts from that list.
 */
import { isValidEmail } from '../../common/email.ts';
import { isRecord } from '../../common/record.ts';
import type { SafeStorage } from '../../shell/types.ts';
import { readPrivate, writePrivate } from './private-file.ts';

const KEPT = 5;
const MAX_BYTES = 8192;

const isEmail = (value: unknown): value is string => isValidEmail(value) && value === value.trim();

/** The e-mails that signed in on this computer, the latest first, and nothing else about them. */
export const createAccountHistory = (safeStorage: SafeStorage, file: string) => {
  const list = (): string[] => {
    try {
      const stored = safeStorage.available() ? readPrivate(safeStorage, file, MAX_BYTES) : null;
      if (!isRecord(stored) || stored.version !== 1 || !Array.isArray(stored.emails)) return [];
      // Duplicates go before the cut, so they take no places.
      return [...new Set(stored.emails.filter(isEmail))].slice(0, KEPT);
    } catch {
      return [];
    }
  };

  const remember = (email: string): void => {
    if (!isEmail(email) || !safeStorage.available()) return;
    const latest = email.toLowerCase();
    // With a, b, c, d, e stored, c gives c, a, b, d, e, while a new f pushes out e.
    const emails = [latest, ...list().filter((known) => known !== latest)].slice(0, KEPT);
    writePrivate(safeStorage, file, { version: 1, emails });
  };

  return { list, remember };
};
