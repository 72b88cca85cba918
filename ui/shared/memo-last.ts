/** Remembers the last answer: the same arguments bring back the very same object. */
export const memoLast = <Args extends unknown[], Result>(
  compute: (...args: Args) => Result,
): ((...args: Args) => Result) => {
  let last: { args: Args; result: Result } | null = null;
  return (...args) => {
    const isSame =
      last?.args.length === args.length &&
      args.every((arg, index) => Object.is(arg, last?.args[index]));
    if (!last || !isSame) last = { args, result: compute(...args) };
    return last.result;
  };
};
