import type { Interruption } from '../requests/router.ts';
import { createGate, type Gate } from './gate.ts';

type Planned = Interruption & { path: string; method: string; pattern: RegExp; times: number };

/** Answers that a test asked for in place of the real ones; in a path "*" is any run of characters. */
export type Interruptions = {
  /** An empty method means every method. */
  plan(path: string, method: string, times: number, what: Interruption): void;
  /** Keeps requests to this path waiting. */
  hold(path: string): void;
  /** From now on this path has its real answers, at once. */
  release(path: string): void;
  take(method: string, path: string): Promise<Interruption | undefined>;
};

const patternOf = (path: string): RegExp =>
  new RegExp(
    `^${path
      .split('*')
      .map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'))
      .join('.*')}$`,
  );

export const createInterruptions = (): Interruptions => {
  let planned: Planned[] = [];
  const held = new Map<string, Gate & { pattern: RegExp }>();
  return {
    plan: (path, method, times, what) => {
      planned.push({ ...what, path, method, times, pattern: patternOf(path) });
    },
    hold: (path) => {
      if (!held.has(path)) held.set(path, { ...createGate(), pattern: patternOf(path) });
    },
    release: (path) => {
      held.get(path)?.open();
      held.delete(path);
      planned = planned.filter((one) => one.path !== path);
    },
    take: async (method, path) => {
      for (const { pattern, opened } of [...held.values()]) if (pattern.test(path)) await opened;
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
