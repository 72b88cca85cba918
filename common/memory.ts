interface MemoryOptions<Result> {
  /** The oldest results make room. */
  most?: number;
  /** Whether a result serves those who ask later. */
  isKept?: (result: Result) => boolean;
}

/** Makes each result once; who asks while it is made waits for it. What failed is made again. */
export const createMemory = <Result>({
  most = Number.POSITIVE_INFINITY,
  isKept = () => true,
}: MemoryOptions<Result> = {}) => {
  const results = new Map<string, Promise<Result>>();
  return (key: string, make: () => Promise<Result>): Promise<Result> => {
    const known = results.get(key);
    if (known) return known;
    const result = make();
    results.set(key, result);
    const [oldest] = results.keys();
    if (oldest !== undefined && results.size > most) results.delete(oldest);
    const forget = () => {
      if (results.get(key) === result) results.delete(key);
    };
    result.then((made) => isKept(made) || forget(), forget);
    return result;
  };
};
