import type { StoreApi } from 'zustand/vanilla';

export type DerivedStore<State> = Pick<
  StoreApi<State>,
  'getState' | 'getInitialState' | 'subscribe'
>;

/**
 * A store whose state follows from that of others. `read` answers the same object until something
 * in it changes.
 */
export const deriveStore = <State>(
  sources: Pick<StoreApi<unknown>, 'subscribe'>[],
  read: () => State,
): DerivedStore<State> => ({
  getState: read,
  getInitialState: read,
  subscribe: (listener) => {
    const stops = sources.map((source) => source.subscribe(() => listener(read(), read())));
    return () => {
      for (const stop of stops) stop();
    };
  },
});
