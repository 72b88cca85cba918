import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { SafeStorage } from './types.ts';

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Where the system itself keeps a key. It may be missing, hang, or ask the user for a password. */
export interface KeyStore {
  /** Takes the key and answers a ticket for it. */
  keep(key: Buffer): Promise<string>;
  recall(ticket: string, timeoutMs: number): Promise<Buffer>;
}

export interface KeyPlaces {
  /** Where the key lay in earlier versions; it is taken from there. */
  earlierFile?: string;
  /** Takes the key over from the file once it has proved to give it back. */
  store?: KeyStore;
  /** The application starts in peace first. */
  storeAfterMs?: number;
}

/** The user may have to find a password. */
const RECALL_MS = 180_000;

/** Half a key, left by a power cut, is none. */
const readKey = (file: string): Buffer | null => {
  if (!existsSync(file)) return null;
  const key = readFileSync(file);
  return key.length === KEY_BYTES ? key : null;
};

/** Readable by its user alone; two starts at once end up with the same key. */
const writeKey = (file: string, key: Buffer): Buffer => {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  if (!readKey(file)) rmSync(file, { force: true });
  try {
    writeFileSync(file, key, { mode: 0o600, flag: 'wx', flush: true });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  return readKey(file) ?? writeKey(file, key);
};

/**
 * Encrypts with AES-256-GCM under a random key. The key lies in a file, or the system's store has it
 * and a ticket lies beside that file's place. A file that is there holds the key in force.
 */
export const createSafeStorage = (file: string, places: KeyPlaces = {}): SafeStorage => {
  const { earlierFile, store, storeAfterMs = 15_000 } = places;
  const ticketFile = `${file}.ticket`;
  let key: Buffer | null = null;
  let recalled: Promise<void> | null = null;

  const moveToStore = async (known: Buffer): Promise<void> => {
    if (!store) return;
    const ticket = await store.keep(known);
    if (!known.equals(await store.recall(ticket, RECALL_MS))) return;
    writeFileSync(ticketFile, ticket, { mode: 0o600, flush: true });
    rmSync(file);
  };

  const adopt = (found: Buffer): Buffer => {
    key = found;
    // Where no store answers, the file goes on serving.
    if (store) setTimeout(() => moveToStore(found).catch(() => {}), storeAfterMs).unref();
    return found;
  };

  const takeEarlier = (): Buffer | null => {
    const earlier = earlierFile ? readKey(earlierFile) : null;
    if (!earlierFile || !earlier) return null;
    const moved = writeKey(file, earlier);
    rmSync(earlierFile);
    return moved;
  };

  const findKey = (): Buffer | null => {
    if (key) return key;
    const found = readKey(file) ?? (existsSync(ticketFile) ? null : takeEarlier());
    if (!found) return null;
    chmodSync(file, 0o600);
    return adopt(found);
  };

  const findOrMakeKey = (): Buffer => findKey() ?? adopt(writeKey(file, randomBytes(KEY_BYTES)));

  const recall = async (): Promise<void> => {
    if (!store || findKey() || !existsSync(ticketFile)) return;
    const answer = await store.recall(readFileSync(ticketFile, 'utf8'), RECALL_MS);
    // Somebody who signed in meanwhile did so under a new key.
    if (answer.length === KEY_BYTES) key ??= answer;
  };

  return {
    unlocked: () => {
      recalled ??= recall().catch(() => {});
      return recalled;
    },
    available: () => {
      try {
        // What the store still has must not be given up before something new is stored.
        return findKey() !== null || existsSync(ticketFile) || findOrMakeKey().length > 0;
      } catch {
        return false;
      }
    },
    encrypt: (text) => {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', findOrMakeKey(), nonce);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), body]);
    },
    decrypt: (bytes) => {
      const known = findKey();
      if (!known) throw new Error('The key is not there');
      const nonce = bytes.subarray(0, NONCE_BYTES);
      const decipher = createDecipheriv('aes-256-gcm', known, nonce);
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
      const body = bytes.subarray(NONCE_BYTES + TAG_BYTES);
      return Buffer.concat([decipher.update(body), decipher.final()]).toString('utf8');
    },
  };
};
