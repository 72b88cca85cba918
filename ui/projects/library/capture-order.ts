/** By path; null for a file that is away, 0 or nothing where nobody knows. */
export type CaptureTimes = Record<string, number | null | undefined>;

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** As the day went, whatever folder or camera the files come from; the same list if it is in order. */
export const sortByCapture = <File extends { path: string; name?: string }>(
  files: File[],
  times: CaptureTimes,
): File[] => {
  const sorted = files.toSorted((a, b) => {
    const [one, other] = [times[a.path] || 0, times[b.path] || 0];
    if (one && other && one !== other) return one - other;
    return names.compare(a.name || a.path, b.name || b.path);
  });
  return sorted.every((file, index) => file === files[index]) ? files : sorted;
};
