import { randomUUID } from 'node:crypto';
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';

const writeNew = (file: string, text: string): void => {
  const handle = openSync(file, 'wx', 0o600);
  try {
    writeFileSync(handle, text);
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
};

const readIfThere = (file: string): string | null => {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
};

const parses = (text: string): boolean => {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
};

/** Replaces a JSON file whole; the last content that parsed stays beside it as `.bak`. */
export const atomicWrite = (file: string, text: string): void => {
  mkdirSync(dirname(file), { recursive: true });
  const previous = readIfThere(file);
  if (previous === text) return;
  const work = `${file}.${randomUUID()}.tmp`;
  const backup = `${file}.${randomUUID()}.backup.tmp`;
  try {
    writeNew(work, text);
    if (previous !== null && parses(previous)) {
      writeNew(backup, previous);
      renameSync(backup, `${file}.bak`);
    }
    renameSync(work, file);
  } finally {
    rmSync(work, { force: true });
    rmSync(backup, { force: true });
  }
};
