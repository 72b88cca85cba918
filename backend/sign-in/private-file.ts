import { randomBytes } from 'node:crypto';
import { lstatSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import type { SafeStorage } from '../../shell/types.ts';
import { writeNew } from '../files/atomic-write.ts';

/** Small encrypted records that only this user can read; no earlier content is kept. */

export const writePrivate = (safeStorage: SafeStorage, file: string, record: unknown): void => {
  const content = safeStorage.encrypt(JSON.stringify(record));
  mkdirSync(dirname(file), { recursive: true });
  const work = `${file}.${randomBytes(12).toString('hex')}.tmp`;
  try {
    writeNew(work, [content]);
    renameSync(work, file);
  } finally {
    rmSync(work, { force: true });
  }
};

/** Throws when there is none, when it is no plain file of that size, or was changed. */
export const readPrivate = (safeStorage: SafeStorage, file: string, maxBytes: number): unknown => {
  const facts = lstatSync(file);
  if (!facts.isFile() || facts.size > maxBytes) throw new Error('Not a stored record.');
  return JSON.parse(safeStorage.decrypt(readFileSync(file)));
};
