/** What a stored text holds, or null for what is not there or cannot be read. */
export const parseStored = <T>(text: string | null): T | null => {
  try {
    return JSON.parse(text || 'null');
  } catch {
    return null;
  }
};

/** The same, while the page goes on. */
export const readStoredLater = async <T>(
  storage: { readItem(key: string): Promise<string | null> },
  key: string,
): Promise<T | null> => parseStored(await storage.readItem(key).catch(() => null));

export const readStored = <T>(
  storage: { getItem(key: string): string | null },
  key: string,
): T | null => {
  try {
    return parseStored(storage.getItem(key));
  } catch {
    return null;
  }
};
