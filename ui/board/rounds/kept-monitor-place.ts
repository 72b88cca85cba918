import { createMonitorPlace, type MonitorPlace } from '../../kit/monitor/monitor-place.ts';
import type { Place } from '../../shared/place.ts';
import { createSaveTimer } from '../../shared/save-timer.ts';
import { readStored } from '../../shared/stored-json.ts';
import type { BoardDisk } from '../kept-view.ts';

/** The monitor's place, which outlives the page. */
export interface KeptMonitorPlace extends MonitorPlace {
  /** Writes what is not written yet. */
  flush(): void;
}

export const MONITOR_PLACE_KEY = 'tovix.veloran.viewerPos.v1';

const readOffset = (disk: BoardDisk): Place | undefined => {
  const { x, y } = readStored<Partial<Place>>(disk, MONITOR_PLACE_KEY) ?? {};
  return Number.isFinite(x) && Number.isFinite(y) ? { x: Number(x), y: Number(y) } : undefined;
};

export const keepMonitorPlace = (disk: BoardDisk): KeptMonitorPlace => {
  const place = createMonitorPlace(readOffset(disk));
  const flush = () => {
    if (!timer.isWaiting()) return;
    timer.noteWrite();
    // The disk tells the user what fails; the monitor lies where it is all the same.
    disk
      .writeItem(MONITOR_PLACE_KEY, JSON.stringify(place.state.getState().offset))
      .catch(() => {});
  };
  const timer = createSaveTimer(flush);
  place.state.subscribe(({ offset }, before) => {
    if (offset !== before.offset) timer.change();
  });
  return { ...place, flush };
};
