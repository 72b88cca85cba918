import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { chooseMoment, MOMENT_SECONDS, type Moment, type Source } from '../footage/moments.ts';
import { BEATS_KIND, beatsOf, type Slot } from '../songs/cut-map.ts';
import { breathe } from '../work/breathe.ts';

export type Shot = { slot: Slot; moment: Moment };

/** The beats of the first part, by those of the whole. */
const FIRST_PART: Record<number, number> = { 2: 1, 4: 2, 5: 4, 6: 4, 8: 4 };

/** Two slots in place of one, with the cut between them on a beat; undefined for a single beat. */
export const divideSlot = (slot: Slot, beats: number[]): [Slot, Slot] | undefined => {
  const all = beatsOf(slot);
  const first = FIRST_PART[all];
  if (!first) return undefined;
  const halfBeat = (slot.end - slot.start) / all / 2;
  const inside = beats.filter((beat) => beat > slot.start + halfBeat && beat < slot.end - halfBeat);
  const beat =
    inside.length === all - 1
      ? (inside[first - 1] ?? 0)
      : slot.start + ((slot.end - slot.start) * first) / all;
  const cut = Math.round(beat * FILM_FPS) / FILM_FPS;
  const part = (count: number) => ({ ...slot, beats: count, kind: BEATS_KIND[count] ?? 'half' });
  const { transition_end: _end, ...opening } = part(first);
  const { transition_start: _start, ...closing } = part(all - first);
  return [
    { ...opening, end: cut },
    { ...closing, start: cut },
  ];
};

/**
 * A moment for each slot of a section; undefined when no source is long enough even for its shortest
 * part. The longest slots choose first; `seen` are moments that other slots show.
 */
export const castSlots = async (
  slots: Slot[],
  sources: Source[],
  beats: number[] = [],
  seen: Moment[] = [],
): Promise<Shot[] | undefined> => {
  const taken = [...seen];
  const fill = (slot: Slot): Shot[] | undefined => {
    const length = slot.end - slot.start;
    const choice = chooseMoment(sources, length, taken);
    const isSeen = !choice || choice.uses > 0;
    const hasMore = isSeen && chooseMoment(sources, MOMENT_SECONDS, taken)?.uses === 0;
    // Parts of the slot may fit what is left; a film of many short shots shows more of the day.
    if (!choice || (hasMore && length > MOMENT_SECONDS)) {
      const parts = divideSlot(slot, beats)?.map(fill);
      if (parts?.every((part) => part !== undefined)) return parts.flat();
    }
    if (!choice) return undefined;
    taken.push(choice.moment);
    return [{ slot, moment: choice.moment }];
  };

  const shots: Shot[] = [];
  const lengthOf = ({ start, end }: Slot) => end - start;
  for (const slot of slots.toSorted((a, b) => lengthOf(b) - lengthOf(a))) {
    const filled = fill(slot);
    if (!filled) return undefined;
    shots.push(...filled);
    await breathe();
  }
  return shots.sort((a, b) => a.slot.start - b.slot.start);
};
