import { type Fields, finite, listOf, recordOf } from '../../requests/fields.ts';
import type { Slot } from '../../songs/cut-map.ts';
import type { Shot } from '../casting.ts';
import { chooseMoment, MOMENT_SECONDS, type Moment, type Source } from '../moments.ts';
import { rate } from '../watching.ts';

/** The application knows clips by their path, the service by the name that came up with them. */
const valueFor = (values: unknown, { file }: Source): unknown => {
  const entries = Object.entries(recordOf(values));
  const named = entries.filter(([path]) => path.split(/[\\/]/).at(-1) === file);
  return named.length === 1 ? named[0]?.[1] : recordOf(values)[file];
};

const lengthOf = ({ start, end }: Slot): number => end - start;

/** A moment of this length around a second that the editor marked. */
const momentAround = (source: Source, second: number, length: number): Moment => {
  const { duration } = source.watched;
  const start = Math.max(0, Math.min(second - length / 2, duration - length));
  return { ...rate(source.watched, start, start + length), source, start, end: start + length };
};

/**
 * What the editor asked to see of a section: marked moments, and so many shots of one clip. Each gets a
 * slot it is long enough for, spread over the section; those for which none is left are not shown.
 */
export const placeWanted = (slots: Slot[], sources: Source[], settings: Fields): Shot[] => {
  const free = [...slots];
  const shots: Shot[] = [];
  const takeSlot = (source: Source): Slot | undefined => {
    const fitting = free.filter(
      (slot) => Math.max(MOMENT_SECONDS, lengthOf(slot)) <= source.watched.duration,
    );
    const slot = fitting[Math.floor(fitting.length / 2)];
    if (slot) free.splice(free.indexOf(slot), 1);
    return slot;
  };

  for (const source of sources) {
    const marks = listOf(valueFor(settings.momentPicks, source)).map(finite);
    for (const second of marks) {
      const slot = second === undefined ? undefined : takeSlot(source);
      if (!slot || second === undefined) continue;
      const length = Math.max(MOMENT_SECONDS, lengthOf(slot));
      shots.push({ slot, moment: momentAround(source, second, length) });
    }
  }
  for (const source of sources) {
    const count = finite(valueFor(settings.shotCounts, source)) ?? 0;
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
