/** Callers skip drawing and saving whatever comes back as the very same object. */

export const withChanges = <T extends object>(record: T, changes: Partial<T>): T =>
  (Object.keys(changes) as (keyof T)[]).every((key) => record[key] === changes[key])
    ? record
    : { ...record, ...changes };

/**
 * Items are compared by identity, so `change` has to return its very argument where nothing
 * changes; one new item makes a new list.
 */
export const mapSame = <T>(list: T[], change: (item: T) => T): T[] => {
  const changed = list.map(change);
  return changed.every((item, index) => item === list[index]) ? list : changed;
};

/**
 * `withChanges` keeps the old record if each changed value is identical to its former one.
 */
export const mapValuesSame = <T>(
  record: Record<string, T>,
  change: (value: T) => T,
): Record<string, T> =>
  withChanges(
    record,
    Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)])),
  );
