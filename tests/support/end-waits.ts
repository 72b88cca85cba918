import { afterAll } from 'vitest';

declare global {
  /** Timers of the file whose tests run; there once for each worker. */
  var waits: Set<ReturnType<typeof setTimeout>> | undefined;
}

// Files share their worker: what waits for a service that is away would ask it in the tests of others.
if (!globalThis.waits) {
  const waits = new Set<ReturnType<typeof setTimeout>>();
  globalThis.waits = waits;
  globalThis.setTimeout = new Proxy(globalThis.setTimeout, {
    apply: (start, self, given) => {
      const timer = Reflect.apply(start, self, given);
      waits.add(timer);
      return timer;
    },
  });
}

afterAll(() => {
  for (const timer of globalThis.waits ?? []) clearTimeout(timer);
  globalThis.waits?.clear();
});
