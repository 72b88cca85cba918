/** What a user has chosen for a project's documentary, key by key. */
export interface DocumentaryStateStore {
  /** True also for a key that was removed. */
  hasItem(key: string): boolean;
  getItem(key: string): string | null;
  setItem(key: string, value: unknown): void;
  removeItem(key: string): void;
}

type Texts = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

const PREFIX = 'tovix.veloran.documentary.state.';

/** A removed key stays as an empty record: the copy of an earlier version would come back else. */
const recordOf = (value: string | null): string => JSON.stringify({ value });

export const createDocumentaryStateStore = (
  localStore: Texts | null,
  projectStorage: Pick<Texts, 'getItem' | 'setItem'>,
): DocumentaryStateStore => {
  const mirror = (write: (store: Texts) => void): void => {
    try {
      if (localStore) write(localStore);
    } catch {
      // The project's own copy is the one that is read.
    }
  };
  const localText = (key: string): string | null => localStore?.getItem(key) ?? null;

  return {
    hasItem: (key) => projectStorage.getItem(PREFIX + key) !== null || localText(key) !== null,

    getItem: (key) => {
      const record = projectStorage.getItem(PREFIX + key);
      if (record !== null) return JSON.parse(record).value ?? null;
      const text = localText(key);
      if (text !== null) projectStorage.setItem(PREFIX + key, recordOf(text));
      return text;
    },

    setItem: (key, value) => {
      const text = String(value);
      projectStorage.setItem(PREFIX + key, recordOf(text));
      mirror((store) => store.setItem(key, text));
    },

    removeItem: (key) => {
      projectStorage.setItem(PREFIX + key, recordOf(null));
      mirror((store) => store.removeItem(key));
    },
  };
};
