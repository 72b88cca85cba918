/** Makes a result anew only when one of the arguments is another than last time. */
export const rememberLast = <Args extends unknown[], Result>(
  make: (...args: Args) => Result,
): ((...args: Args) => Result) => {
  let last: { args: Args; result: Result } | null = null;
  return (...args) => {
    if (!last || args.some((arg, index) => arg !== last?.args[index]))
      last = { args, result: make(...args) };
    return last.result;
  };
};
