/** Callers skip drawing and saving whatever comes back as the very same object. */

export const withChanges = <T extends object>(record: T, changes: Partial<T>): T =>
  (Object.keys(changes) as (keyof T)[]).every((key) => record[key] === changes[key])
    ? record
    : { ...record, ...changes };

export const mapSame = <T>(list: T[], change: (item: T) => T): T[] => {
  const changed = list.map(change);
  return changed.every((item, index) => item === list[index]) ? list : changed;
};
