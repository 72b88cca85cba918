import { createStore, type StoreApi } from 'zustand/vanilla';
import { readStored } from '../../shared/stored-json.ts';
import type { Place } from '../model/cluster-layout.ts';
import type { BoardStorage } from '../view-storage.ts';

export interface MonitorPlaceState {
  /** Small, in the corner of the board. */
  docked: boolean;
  /** Of the floating monitor, from its usual place. */
  offset: Place;
  /** Where it is while it is carried; null when it lies. */
  carried: (Place & { compact: boolean }) | null;
  /** Let go here, it would dock. */
  overDock: boolean;
}

/** Where the monitor lies: in its dock, or wherever it was carried to. */
export interface MonitorPlace {
  state: StoreApi<MonitorPlaceState>;
  dock(): void;
  float(offset: Place): void;
  /** Writes what is not written yet. */
  flush(): void;
}

const KEY = 'tovix.veloran.viewerPos.v1';
const WRITE_AFTER_MS = 250;

const readOffset = (storage: BoardStorage): Place => {
  const { x, y } = readStored<Partial<Place>>(storage, KEY) ?? {};
  return Number.isFinite(x) && Number.isFinite(y) ? { x: Number(x), y: Number(y) } : { x: 0, y: 0 };
};

export const createMonitorPlace = (storage: BoardStorage): MonitorPlace => {
  const state = createStore<MonitorPlaceState>(() => ({
    docked: true,
    offset: readOffset(storage),
    carried: null,
    overDock: false,
  }));
  let timer: ReturnType<typeof setTimeout> | undefined;
  const flush = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    // The storage tells the user what fails; the monitor lies where it is all the same.
    storage.writeItem(KEY, JSON.stringify(state.getState().offset)).catch(() => {});
  };
  return {
    state,
    flush,
    dock: () => state.setState({ docked: true, carried: null, overDock: false }),
    float: (offset) => {
      state.setState({ docked: false, offset, carried: null, overDock: false });
      clearTimeout(timer);
      timer = setTimeout(flush, WRITE_AFTER_MS);
    },
  };
};
