const PARALLEL_PROBES = 4;

/** Reads each file once, a few at a time; the first that fails ends it. */
export const probeSources = async <T>(
  files: string[],
  probe: (file: string) => Promise<T>,
): Promise<Map<string, T>> => {
  const left = [...new Set(files)];
  const found = new Map<string, T>();
  const work = async () => {
    for (let file = left.shift(); file !== undefined; file = left.shift())
      found.set(file, await probe(file));
  };
  try {
    await Promise.all(Array.from({ length: PARALLEL_PROBES }, work));
  } finally {
    left.length = 0;
  }
  return found;
};
