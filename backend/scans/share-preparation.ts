/** Requests for the same key at the same time share one preparation; nothing is kept after it. */
export const createSharing = <T>() => {
  const running = new Map<string, Promise<T>>();
  return (key: string, prepare: () => Promise<T>): Promise<T> => {
    const known = running.get(key);
    if (known) return known;
    const preparation = prepare().finally(() => running.delete(key));
    running.set(key, preparation);
    return preparation;
  };
};
