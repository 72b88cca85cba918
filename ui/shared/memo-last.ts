/** Remembers the last answer: the same arguments bring back the very same object. */
export const memoLast = <Args extends unknown[], Result>(
  compute: (...args: Args) => Result,
): ((...args: Args) => Result) => {
  let last: { args: Args; result: Result } | null = null;
  return (...args) => {
    if (!last || args.some((arg, index) => !Object.is(arg, last?.args[index])))
      last = { args, result: compute(...args) };
    return last.result;
  };
};
