import { footageFor, type Source } from '../footage/moments.ts';
import type { Slot } from '../songs/cut-map.ts';
import type { Strength } from '../songs/strength.ts';
import { arrange } from './arrangement.ts';
import { castSlots, type Shot } from './casting.ts';

const SHOTS_OF_A_PART = 2;

const partOf = <T>(all: T[], part: number, parts: number): T[] => {
  const border = (at: number) => Math.round((at * all.length) / parts);
  return all.slice(border(part), border(part + 1));
};

/**
 * A moment for each slot of a film without sections, from all of the day and in its order: the very best
 * moments may all be of one hour. Undefined when no source is long enough.
 */
export const castDay = async (
  slots: Slot[],
  sources: Source[],
  strength: Strength,
): Promise<Shot[] | undefined> => {
  const longest = Math.max(...slots.map(({ start, end }) => end - start));
  const usable = sources.filter((source) => source.watched.duration >= footageFor(source, longest));
  // Where there is a place for every clip, no hour can be missing.
  const hasChoice = usable.length > slots.length;
  const parts = hasChoice ? Math.ceil(slots.length / SHOTS_OF_A_PART) : 1;
  const shots: Shot[] = [];
  for (let part = 0; part < parts; part++) {
    const seen = shots.map(({ moment }) => moment);
    const own = hasChoice ? partOf(usable, part, parts) : sources;
    const cast = await castSlots(partOf(slots, part, parts), own, [], seen);
    if (!cast) return undefined;
    shots.push(...(await arrange(cast, sources, strength)));
  }
  return shots;
};
