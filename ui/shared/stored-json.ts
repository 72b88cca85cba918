/** A stored value, or null for what is not there or cannot be read. */
export const readStored = <T>(
  storage: { getItem(key: string): string | null },
  key: string,
): T | null => {
  try {
    return JSON.parse(storage.getItem(key) || 'null');
  } catch {
    return null;
  }
};
