import type { SourceFile } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { missingFiles } from '../../media/missing-files.ts';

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

/** Asks for the times that are not known yet. */
export const findCaptureTimes = async (times: CaptureTimes, files: SourceFile[]): Promise<void> => {
  const unknown = files.filter(({ path }) => path && !(path in times));
  if (unknown.length === 0) return;
  const paths = unknown.map(({ path }) => path);
  const [found, away] = await Promise.all([
    desktopBridge()
      ?.getCaptureTimes(paths)
      .catch(() => null),
    // What lies there may have been shot on another wedding's day.
    missingFiles(unknown),
  ]);
  for (const path of paths) times[path] = 0;
  Object.assign(times, found);
  for (const path of away) times[path] = null;
};

/** Of a file that is away, or is just being asked for, nobody knows the time: until then all keep their places. */
export const sortOnceKnown = <File extends { path: string; name?: string }>(
  files: File[],
  times: CaptureTimes,
): File[] => {
  const unknown = files.filter(({ path }) => path && (times[path] ?? null) === null);
  for (const { path } of unknown) delete times[path];
  return unknown.length > 0 ? files : sortByCapture(files, times);
};

/** Whether a camera wrote its time into any of the files: when they were last changed tells too little alone. */
export const isAnyStamped = async (files: { path: string }[]): Promise<boolean> => {
  const paths = files.map(({ path }) => path);
  const stamps = desktopBridge()?.getCaptureTimes(paths, { fallbackToModified: false });
  return Object.values((await stamps?.catch(() => null)) ?? {}).some(Boolean);
};
