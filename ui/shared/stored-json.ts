/** What a stored text holds, or null for what is not there or cannot be read. */
export const parseStored = <T>(text: string | null): T | null => {
  try {
    return JSON.parse(text || 'null');
  } catch {
    return null;
  }
};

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
