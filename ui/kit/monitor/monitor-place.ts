import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Place } from '../../shared/place.ts';

export interface MonitorPlaceState {
  /** Small, in the corner of its page. */
  docked: boolean;
  /** Of the floating monitor, from its usual place. */
  offset: Place;
  /** Where it is while it is carried; null when it lies. */
  carried: (Place & { compact: boolean }) | null;
  /** Let go here, it would dock. */
  overDock: boolean;
}

/** Where a monitor lies: in its dock, or wherever it was carried to. */
export interface MonitorPlace {
  state: StoreApi<MonitorPlaceState>;
  dock(): void;
  float(offset: Place): void;
}

export const createMonitorPlace = (offset: Place = { x: 0, y: 0 }): MonitorPlace => {
  const state = createStore<MonitorPlaceState>(() => ({
    docked: true,
    offset,
    carried: null,
    overDock: false,
  }));
  return {
    state,
    dock: () => state.setState({ docked: true, carried: null, overDock: false }),
    float: (to) => state.setState({ docked: false, offset: to, carried: null, overDock: false }),
  };
};
