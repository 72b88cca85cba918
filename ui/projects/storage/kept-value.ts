import { createSaveTimer } from '../../shared/save-timer.ts';
import { parseStored } from '../../shared/stored-json.ts';
import type { ProjectStorage } from './project-storage.ts';

/** A stored value that often changes: it is written without holding up the page. */
export interface KeptValue<Value> {
  /** Null for what is not there or cannot be read. */
  get(): Value | null;
  /** As `get`, also without holding up the page. */
  load(): Promise<Value | null>;
  set(value: Value): void;
  /** Begins at once to write the last value; the page goes on meanwhile. */
  begin(): void;
  /** Has written the last value when it returns: for a page that is being left. */
  flush(): void;
}

/** What one account keeps; it takes nothing once somebody else is signed in. */
export interface Keeper {
  keep<Value>(key: string): KeptValue<Value>;
  /** Knows all that is kept so far, without holding up the page. */
  load(): Promise<void>;
  begin(): void;
  flush(): void;
}

const createKeptValue = <Value>(
  storage: ProjectStorage,
  owner: string | null,
  key: string,
): KeptValue<Value> => {
  const writes = storage.writesOf(owner);
  let value: Value | null | undefined;
  let isWritten = true;

  const flush = (): void => {
    timer.drop();
    if (isWritten) return;
    isWritten = true;
    try {
      writes.setItem(key, JSON.stringify(value));
    } catch {
      // The storage told the user; what is on screen stays as it is.
    }
  };

  const write = async (): Promise<void> => {
    timer.noteWrite();
    const sent = value;
    try {
      await writes.writeItem(key, JSON.stringify(sent));
      if (sent === value) isWritten = true;
    } catch {
      // The storage told the user; there may be room again before the next change.
      if (!isWritten) timer.retry();
    }
  };
  const timer = createSaveTimer(write);

  return {
    get: () => {
      try {
        if (value === undefined) value = parseStored<Value>(storage.getItem(key));
        return value;
      } catch {
        // Not gone: the next one who asks looks again.
        return null;
      }
    },
    load: async () => {
      try {
        const stored = value === undefined ? await storage.readItem(key) : null;
        // Whoever was faster knows better.
        if (value === undefined) value = parseStored<Value>(stored);
        return value;
      } catch {
        return null;
      }
    },
    set: (next) => {
      value = next;
      isWritten = false;
      timer.change();
    },
    begin: () => {
      if (!isWritten) void write();
    },
    flush,
  };
};

export const createKeeper = (storage: ProjectStorage, owner: string | null): Keeper => {
  const values = new Map<string, KeptValue<unknown>>();
  return {
    keep: <Value>(key: string) => {
      const value = values.get(key) ?? createKeptValue<unknown>(storage, owner, key);
      values.set(key, value);
      return value as KeptValue<Value>;
    },
    load: async () => {
      await Promise.all([...values.values()].map((value) => value.load()));
    },
    begin: () => {
      for (const value of values.values()) value.begin();
    },
    flush: () => {
      for (const value of values.values()) value.flush();
    },
  };
};
