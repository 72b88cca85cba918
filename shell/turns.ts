/** Functions that run one after the other, in the order in which they were called. */
export const takeTurns = () => {
  let last: Promise<unknown> = Promise.resolve();
  return <Args extends unknown[], Result>(act: (...args: Args) => Promise<Result>) =>
    (...args: Args): Promise<Result> => {
      const done = last.then(() => act(...args));
      last = done.catch(() => {});
      return done;
    };
};
