import { isAscii } from 'node:buffer';
import { lendBytes } from './file-bytes.ts';

/** Most of our files are plain ASCII, which needs no decoding. */
export const textOf = (bytes: Buffer): string => bytes.toString(isAscii(bytes) ? 'latin1' : 'utf8');

/** The disk, not the content, is at fault: the same request may succeed later. */
export const isDiskError = (error: unknown): boolean =>
  error instanceof Error && 'syscall' in error;

/** What a file holds, lent until the next file is read; null when there is none. */
export const readIfThere = (file: string): Buffer | null => {
  try {
    return lendBytes(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
};

/**
 * A JSON file's value, or null when there is none. A damaged file is read from its `.bak`; without
 * one the error is raised, so that damage never looks like absence.
 */
export const readJson = <T = unknown>(
  file: string,
  parse: (text: string) => unknown = JSON.parse,
): T | null => {
  const bytes = readIfThere(file);
  if (bytes === null) return null;
  try {
    return parse(textOf(bytes)) as T;
  } catch (error) {
    const backup = readIfThere(`${file}.bak`);
    if (backup === null) throw error;
    return parse(textOf(backup)) as T;
  }
};
