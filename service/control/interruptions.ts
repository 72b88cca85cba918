import type { Interruption } from '../ground/router.ts';

type Planned = Interruption & { method: string; pattern: RegExp; times: number };

/** Answers that a test asked for in place of the real ones. */
export type Interruptions = {
  /** `path` may hold "*" for any run of characters; an empty method means every method. */
  plan(path: string, method: string, times: number, what: Interruption): void;
  take(method: string, path: string): Interruption | undefined;
};

const patternOf = (path: string): RegExp =>
  new RegExp(
    `^${path
      .split('*')
      .map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'))
      .join('.*')}$`,
  );

export const createInterruptions = (): Interruptions => {
  const planned: Planned[] = [];
  return {
    plan: (path, method, times, what) => {
      planned.push({ ...what, method, times, pattern: patternOf(path) });
    },
    take: (method, path) => {
      const found = planned.find(
        (one) => one.pattern.test(path) && (one.method === '' || one.method === method),
      );
      if (!found) return undefined;
      found.times -= 1;
      if (found.times <= 0) planned.splice(planned.indexOf(found), 1);
      return found;
    },
  };
};
