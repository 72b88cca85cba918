import { SLOT_BEATS } from '../../../common/films/slot-beats.ts';
import type { SlotKind } from '../../../common/films/song-contract.ts';
import { nearestTime } from '../../film/model/cut-joins.ts';
import type { BoardSource } from './board-source.ts';
import { type FilmEntry, filmSlots, slotsBySection } from './film-entries.ts';
import { type ShotTiming, shotTiming } from './shot-timing.ts';
import { defaultSlotPattern, slotKindForBeats, slotKindOf } from './slot-kinds.ts';
import type { StorySection } from './story-sections.ts';

/** The film as it plays before it is rendered: one slot after the other in the time of its song. */

export interface SlotPlan {
  kind: SlotKind;
  /** Seconds of the film. */
  start: number;
  end: number;
}

export interface StorySlot extends SlotPlan {
  /** The section and the slot's place in it. */
  key: string;
  /** Both null while no shot fills it. */
  shot: FilmEntry | null;
  timing: ShotTiming | null;
}

/** As many beats as the pattern wants, and at the section's end as many as are left. */
const planOnBeats = (
  { start, end }: StorySection,
  pattern: SlotKind[],
  beats: number[],
): SlotPlan[] => {
  const indexOf = (time: number) => beats.indexOf(nearestTime(beats, time) as number);
  const last = Math.max(indexOf(start) + 1, indexOf(end));
  const plan: SlotPlan[] = [];
  for (let beat = indexOf(start); beat < last; ) {
    const wanted = SLOT_BEATS[pattern[plan.length % pattern.length] as SlotKind];
    const left = last - beat;
    const taken = wanted <= left ? wanted : ([4, 2].find((count) => count <= left) ?? 1);
    plan.push({
      kind: slotKindForBeats(taken),
      start: beats[beat] as number,
      end: beats[beat + taken] ?? end,
    });
    beat += taken;
  }
  return plan;
};

const planByShares = ({ start, end }: StorySection, pattern: SlotKind[]): SlotPlan[] => {
  const total = pattern.reduce((sum, kind) => sum + SLOT_BEATS[kind], 0);
  let beat = 0;
  return pattern.map((kind) => {
    const from = start + ((end - start) * beat) / total;
    beat += SLOT_BEATS[kind];
    return { kind, start: from, end: start + ((end - start) * beat) / total };
  });
};

/** For a section to which no cut map gives slots: the pattern of its shots, laid on its music. */
export const planSection = (
  section: StorySection,
  kinds: SlotKind[],
  beats: number[],
): SlotPlan[] => {
  const pattern = kinds.length > 0 ? kinds : defaultSlotPattern(section.end - section.start);
  return beats.length < 2 ? planByShares(section, pattern) : planOnBeats(section, pattern, beats);
};

export const storySlots = (
  source: BoardSource,
  entries: FilmEntry[],
  sections: StorySection[],
  beats: number[],
): StorySlot[] => {
  const cutMap = slotsBySection(filmSlots(source.review, source.edits));
  return sections.flatMap((section) => {
    const shots = entries.filter(({ sectionId }) => sectionId === section.id);
    const own = cutMap.get(section.id);
    // What plays here is what is rendered: only a film without a cut map follows the beats.
    const plan =
      own?.map((slot) => ({ kind: slotKindOf(slot), start: slot.start, end: slot.end })) ??
      planSection(
        section,
        shots.map(({ row }) => slotKindOf(row)),
        beats,
      );
    return plan.map((slot, index) => {
      const shot = shots[index] ?? null;
      const timing = shot && shotTiming(source, shot, { lenient: true });
      return { ...slot, key: `${section.id}:${index}`, shot, timing };
    });
  });
};
