import { closeSync, openSync, readSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isDiskKey, isForeignKey } from '../../common/projects/storage-keys.ts';
import { atomicWrite, clearAbandonedWork, fileStamp } from '../files/atomic-write.ts';
import { LongText, withJson } from '../files/encode-json.ts';
import { hashOf } from '../files/hash-of.ts';
import { readJsonString } from '../files/json-string.ts';
import { isDiskError, readIfThere, readJson } from '../files/read-json.ts';
import { compactText } from './customer-data.ts';
import { relinkProjectMedia } from './project-media-relink.ts';

interface PageEntry {
  key: string;
  value: string;
}

export const assertAllowedKey = (key: unknown, ownerId: string): void => {
  if (!isDiskKey(key)) throw new Error('Invalid project storage key');
  if (isForeignKey(key, ownerId)) throw new Error('Wrong project owner');
};

const KEY_AT_START = /^\s*\{\s*"key"\s*:\s*("(?:[^"\\]|\\.)*")\s*,/;
const MOST_OF_A_START = 1024;

const startOf = (file: string): string => {
  const handle = openSync(file, 'r');
  try {
    const bytes = Buffer.alloc(MOST_OF_A_START);
    return bytes.toString('utf8', 0, readSync(handle, bytes, 0, MOST_OF_A_START, 0));
  } finally {
    closeSync(handle);
  }
};

const entryFile = (key: string): string => `${hashOf(key)}.json`;

/** What is no entry of its file's name is as good as cut off: the copy before it may be whole. */
const parseEntry =
  (name: string) =>
  (text: string): PageEntry => {
    const entry: PageEntry | null = JSON.parse(text);
    const isText = typeof entry?.key === 'string' && typeof entry.value === 'string';
    if (!isText || entryFile(entry.key) !== name) throw new Error('Not an entry');
    return entry;
  };

/** An entry's value can be many megabytes; its key comes first in the file and is read alone. */
const readKey = (folder: string, name: string): string | null => {
  const quoted = KEY_AT_START.exec(startOf(join(folder, name)))?.[1];
  if (quoted) {
    try {
      const key: string = JSON.parse(quoted);
      if (entryFile(key) === name) return key;
    } catch {
      // Whatever else the file holds tells.
    }
  }
  return readJson<PageEntry>(join(folder, name), parseEntry(name))?.key ?? null;
};

/**
 * Who asks for what cannot be read goes on without it: else one such entry would keep every film from
 * opening. What is left of it stays on the disk, under another name.
 */
const readEntry = (file: string): PageEntry | null => {
  try {
    return readJson<PageEntry>(file, parseEntry(basename(file)));
  } catch (error) {
    if (isDiskError(error)) throw error;
    console.error('[project-store]', `The entry ${file} cannot be read:`, error);
    renameSync(file, `${file}.damaged`);
    return null;
  }
};

/** The pages' storage entries of one owner, a file each. */
export const createPageEntries = (folder: string, ownerId: string) => {
  const keyByFile = new Map<string, string>();
  /** When a file was last known to hold JSON. */
  const parsedAt = new Map<string, string | null>();

  const fileOf = (key: string): string => {
    assertAllowedKey(key, ownerId);
    return join(folder, entryFile(key));
  };

  const readValue = (key: string): string | null => {
    const file = fileOf(key);
    const stamp = fileStamp(file);
    const bytes = readIfThere(file);
    if (bytes === null) return null;
    const start = Buffer.from(`{"key":${JSON.stringify(key)},"value":"`);
    const end = bytes.length - 2;
    const isPlain =
      bytes.subarray(0, start.length).equals(start) && bytes.toString('latin1', end) === '"}';
    const value = isPlain ? readJsonString(bytes, start.length, end) : null;
    if (value === null) return readEntry(file)?.value ?? null;
    parsedAt.set(file, stamp);
    return value;
  };

  return {
    fileOf,

    read: (key: string): string | null => {
      const value = readValue(key);
      return value === null ? null : relinkProjectMedia(compactText(value));
    },

    write: (key: string, value: string | LongText): void => {
      if (typeof value !== 'string' && !(value instanceof LongText))
        throw new Error('Invalid project data');
      const file = fileOf(key);
      withJson((encode) =>
        atomicWrite(file, encode({ key, value }), { parsedAt: parsedAt.get(file) }),
      );
      parsedAt.set(file, fileStamp(file));
      keyByFile.set(entryFile(key), key);
    },

    /** The removed entry stays as the file's `.bak`. */
    remove: (key: string): void => {
      const file = fileOf(key);
      if (fileStamp(file) === null) return;
      renameSync(file, `${file}.bak`);
      // A kill between a write's two moves leaves both names to one file: then nothing was moved.
      rmSync(file, { force: true });
    },

    keys: (): string[] => {
      const files = clearAbandonedWork(folder).filter((name) => name.endsWith('.json'));
      return files.flatMap((name) => {
        try {
          const key = keyByFile.get(name) ?? readKey(folder, name);
          if (!key) return [];
          keyByFile.set(name, key);
          return [key];
        } catch (error) {
          console.error('[project-store]', `The entry ${name} cannot be read:`, error);
          return [];
        }
      });
    },
  };
};
