/**
 * Compares nested arrays and plain objects by content: `deepEqual` calls itself for the value
 * under each key, and `isPlain` decides which objects it may look into.
 */
const isPlain = (value: object): boolean =>
  Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;

/** Compares plain data; functions, sets and the like are equal only to themselves. */
export const deepEqual = (one: unknown, other: unknown): boolean => {
  // NaN equals itself here, while 0 and -0 differ.
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  if (!isPlain(one) || !isPlain(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every(
      (key) => Object.hasOwn(other, key) && deepEqual(one[key as never], other[key as never]),
    )
  );
};
