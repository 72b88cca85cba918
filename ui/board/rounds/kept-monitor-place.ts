import { createMonitorPlace, type MonitorPlace } from '../../kit/monitor/monitor-place.ts';
import type { Place } from '../../shared/place.ts';
import { readStored } from '../../shared/stored-json.ts';
import type { BoardDisk } from '../kept-view.ts';

/** The monitor's place, which outlives the page. */
export interface KeptMonitorPlace extends MonitorPlace {
  /** Writes what is not written yet. */
  flush(): void;
}

export const MONITOR_PLACE_KEY = 'tovix.veloran.viewerPos.v1';
const WRITE_AFTER_MS = 250;

const readOffset = (disk: BoardDisk): Place | undefined => {
  const { x, y } = readStored<Partial<Place>>(disk, MONITOR_PLACE_KEY) ?? {};
  return Number.isFinite(x) && Number.isFinite(y) ? { x: Number(x), y: Number(y) } : undefined;
};

export const keepMonitorPlace = (disk: BoardDisk): KeptMonitorPlace => {
  const place = createMonitorPlace(readOffset(disk));
  let timer: ReturnType<typeof setTimeout> | undefined;
  const flush = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    // The disk tells the user what fails; the monitor lies where it is all the same.
    disk
      .writeItem(MONITOR_PLACE_KEY, JSON.stringify(place.state.getState().offset))
      .catch(() => {});
  };
  place.state.subscribe(({ offset }, before) => {
    if (offset === before.offset) return;
    clearTimeout(timer);
    timer = setTimeout(flush, WRITE_AFTER_MS);
  });
  return { ...place, flush };
};
