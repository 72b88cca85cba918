const reach = (): Storage | null => {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null;
  }
};

/** The page's storage, or null where it has none or may not use it. */
export const safeLocalStorage = reach();
