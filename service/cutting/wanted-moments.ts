import {
  chooseMoment,
  footageFor,
  MOMENT_SECONDS,
  type Moment,
  type Source,
} from '../footage/moments.ts';
import { rate } from '../footage/watching.ts';
import { type Fields, finite, listOf, recordOf } from '../requests/fields.ts';
import type { Slot } from '../songs/cut-map.ts';
import { divideSlot, type Shot } from './casting.ts';

const lengthOf = ({ start, end }: Slot): number => end - start;

/** `mark` is the second that the editor wants to see. */
type MarkedMoment = Moment & { mark: number };

const momentAround = (source: Source, mark: number, slot: Slot): MarkedMoment => {
  const { duration } = source.watched;
  const length = footageFor(source, lengthOf(slot));
  const shown = Math.min(length, lengthOf(slot));
  const start = Math.max(0, Math.min(mark - shown / 2, duration - length));
  const end = start + length;
  return { ...rate(source.watched, start, end), source, start, end, mark };
};

/** Marked seconds stay in the middle of their shots, which may have got slots of another length. */
export const centreMarks = (shots: Shot[]): Shot[] =>
  shots.map(({ slot, moment }) => {
    const { source, mark } = moment as Partial<MarkedMoment> & Moment;
    return { slot, moment: mark === undefined ? moment : momentAround(source, mark, slot) };
  });

const marksOf = (source: Source, settings: Fields): number[] =>
  listOf(recordOf(settings.momentPicks)[source.file])
    .map(finite)
    .filter((second) => second !== undefined);

/** Shorter, a marked moment only flashes by. */
const SHORTEST_MARKED = 1;

/** As many slots as there are marked moments: the longest are divided for them, each on a beat. */
export const makeRoomForMarks = (
  slots: Slot[],
  sources: Source[],
  settings: Fields,
  beats: number[],
): Slot[] => {
  const count = sources.flatMap((source) => marksOf(source, settings)).length;
  const room = [...slots];
  const divided = (slot: Slot) => {
    const parts = divideSlot(slot, beats);
    return parts?.every((part) => lengthOf(part) >= SHORTEST_MARKED) ? parts : null;
  };
  while (room.length < count) {
    const longest = room.toSorted((a, b) => lengthOf(b) - lengthOf(a)).find(divided);
    const parts = longest && divided(longest);
    if (!parts) break;
    room.splice(room.indexOf(longest), 1, ...parts);
  }
  return room;
};

/**
 * What the editor asked to see of a section: marked moments, and so many shots of one clip. Each gets a
 * slot it is long enough for, spread over the section; those for which none is left are not shown.
 */
export const placeWanted = (slots: Slot[], sources: Source[], settings: Fields): Shot[] => {
  const free = [...slots];
  const shots: Shot[] = [];
  const shotCounts = recordOf(settings.shotCounts);
  const takeSlot = (source: Source): Slot | undefined => {
    const fitting = free.filter(
      (slot) => Math.max(MOMENT_SECONDS, lengthOf(slot)) <= source.watched.duration,
    );
    const slot = fitting[Math.floor(fitting.length / 2)];
    if (slot) free.splice(free.indexOf(slot), 1);
    return slot;
  };

  for (const source of sources) {
    for (const second of marksOf(source, settings)) {
      const slot = takeSlot(source);
      if (slot) shots.push({ slot, moment: momentAround(source, second, slot) });
    }
  }
  for (const source of sources) {
    const count = finite(shotCounts[source.file]) ?? 0;
    for (let shot = 0; shot < count; shot++) {
      const slot = takeSlot(source);
      if (!slot) break;
      const taken = shots.map(({ moment }) => moment);
      const choice = chooseMoment([source], lengthOf(slot), taken);
      if (choice?.uses === 0) shots.push({ slot, moment: choice.moment });
      else free.push(slot);
      if (choice?.uses !== 0) break;
    }
  }
  return shots;
};
