import { randomBytes } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { refuse } from '../requests/refusal.ts';

/** Letters and digits only: such an id is safe as a file name and inside a link. */
export const newId = (prefix: string): string => `${prefix}_${randomBytes(12).toString('hex')}`;

/** What a record has besides itself, such as the footage of a job, lies beside it under its id. */
const OWN_FILES = /^[a-z]+_[0-9a-f]{24}$/;

/** A reader sees the old file or the new one, never half of one, whatever ends the process. */
export const publish = async (
  path: string,
  write: (work: string) => Promise<void>,
): Promise<void> => {
  const work = `${path}.${randomBytes(6).toString('hex')}.tmp`;
  try {
    await write(work);
    await rename(work, path);
  } catch (error) {
    await rm(work, { force: true });
    throw error;
  }
};

export const publishFile = (path: string, content: string | Buffer): Promise<void> =>
  publish(path, (work) => writeFile(work, content, { mode: 0o600, flush: true }));

const UNFINISHED = /\.[0-9a-f]{12}\.tmp$/;

/** Removes what a killed process left half written, such as the first gigabyte of a film. */
export const removeUnfinished = async (folder: string): Promise<void> => {
  for (const name of await readdir(folder, { recursive: true }))
    if (UNFINISHED.test(name)) await rm(join(folder, name), { force: true });
};

/** Records by id, all in memory, each in a JSON file of its own. */
export type Collection<T> = {
  get(id: string): T | undefined;
  all(): T[];
  /** Resolves once the record would survive a crash; nothing has changed when it cannot. */
  save(id: string, record: T): Promise<void>;
  /** Saves some fields; does nothing when the record is gone. */
  update(id: string, change: Partial<T>): Promise<void>;
  /** As `update`, for what nobody waits for: it shows even while the disk does not take it. */
  show(id: string, change: Partial<T>): void;
  remove(id: string): Promise<void>;
  /** Resolves when no write is under way. */
  settled(): Promise<void>;
};

const kindOf = (value: unknown): string => {
  if (value === null) return 'null';
  return Array.isArray(value) ? 'list' : typeof value;
};

/** A member that is missing, or is no longer of its kind, has its usual value. */
const complete = <T extends object>(id: string, read: JsonRecord, usual: Partial<T>): T => {
  const mended = Object.entries(usual).filter(
    ([name, value]) => kindOf(read[name]) !== kindOf(value),
  );
  return { ...read, ...structuredClone(Object.fromEntries(mended)), id } as T;
};

/** Files of records that are gone: both are not removed at once, and an upload may come too late. */
const removeLeftBehind = async (folder: string, names: Set<string>): Promise<void> => {
  for (const name of names)
    if (OWN_FILES.test(name) && !names.has(`${name}.json`))
      await rm(join(folder, name), { recursive: true, force: true });
};

/** `usual` fills up records that were written before they had all of today's members. */
export const openCollection = async <T extends object>(
  folder: string,
  usual: Partial<T> = {},
): Promise<Collection<T>> => {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const names = new Set(await readdir(folder));
  await removeLeftBehind(folder, names);
  const records = new Map<string, T>();
  for (const name of names) {
    const path = join(folder, name);
    if (!name.endsWith('.json')) continue;
    try {
      const read: unknown = JSON.parse(await readFile(path, 'utf8'));
      if (!isRecord(read)) throw new Error('it holds no record');
      const id = name.slice(0, -5);
      records.set(id, complete(id, read, usual));
    } catch (error) {
      console.warn(`Left out an unreadable record: ${path} (${(error as Error).message})`);
    }
  }

  // One write at a time for each record, each writing what the record holds by then.
  const writes = new Map<string, Promise<void>>();
  const write = (id: string): Promise<void> => {
    const next = (writes.get(id) ?? Promise.resolve())
      .catch(() => {})
      .then(async () => {
        const record = records.get(id);
        const path = join(folder, `${id}.json`);
        if (record === undefined) await rm(path, { force: true });
        else await publishFile(path, JSON.stringify(record));
      })
      .finally(() => {
        if (writes.get(id) === next) writes.delete(id);
      });
    writes.set(id, next);
    return next;
  };

  const save = async (id: string, record: T): Promise<void> => {
    const before = records.get(id);
    records.set(id, record);
    try {
      await write(id);
    } catch (error) {
      if (records.get(id) === record) {
        if (before === undefined) records.delete(id);
        else records.set(id, before);
      }
      throw error;
    }
  };

  return {
    get: (id) => records.get(id),
    all: () => [...records.values()],
    save,
    update: async (id, change) => {
      const record = records.get(id);
      if (record) await save(id, { ...record, ...change });
    },
    show: (id, change) => {
      const record = records.get(id);
      if (!record) return;
      records.set(id, { ...record, ...change });
      write(id).catch((error) => console.error(`${id} could not be written:`, error.message));
    },
    remove: (id) => (records.delete(id) ? write(id) : Promise.resolve()),
    settled: async () => {
      await Promise.allSettled(writes.values());
    },
  };
};

/** Finds a record for its own account; to any other it does not exist. */
export const ownedIn =
  <T extends { owner: string }>(records: Collection<T>, missing: string) =>
  (id: string | undefined, owner: string): T => {
    const record = records.get(id ?? '');
    return record?.owner === owner ? record : refuse(404, missing);
  };

export const removeExpired = async <T extends { id: string; expiresAt: number }>(
  records: Collection<T>,
): Promise<void> => {
  const expired = records.all().filter(({ expiresAt }) => expiresAt <= Date.now());
  await Promise.all(expired.map(({ id }) => records.remove(id)));
};
