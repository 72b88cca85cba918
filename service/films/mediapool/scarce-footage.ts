import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { Shot } from '../../cutting/casting.ts';
import { MOMENT_SECONDS, type Source } from '../../footage/moments.ts';
import { rate } from '../../footage/watching.ts';
import type { Slot } from '../../songs/cut-map.ts';
import type { SectionClips } from './section-clips.ts';

/** Sections of few clips: nothing in them is seen twice as long as a shot can be held instead. */

const sum = (values: number[]): number => values.reduce((all, value) => all + value, 0);

/** A shot ends on a beat: so much of its clip is left over. */
const LEFT_OVER_SECONDS = 0.5;

/** For so long a section's clips last when each is seen once. */
const secondsOf = ({ files }: SectionClips, sources: Source[]): number => {
  const own = sources.filter(({ file }) => files.includes(file));
  return sum(own.map(({ watched }) => Math.max(0, watched.duration - LEFT_OVER_SECONDS)));
};

/** A section lasts no longer than its clips but for `spare` seconds; the others take over the rest. */
const withinFootage = (
  sections: SectionClips[],
  sources: Source[],
  spare: number,
): SectionClips[] => {
  const most = sections.map((section) =>
    Math.max(MOMENT_SECONDS, secondsOf(section, sources) - spare),
  );
  const total = (sections.at(-1)?.end ?? 0) - (sections[0]?.start ?? 0);
  // Where all together do not last, each is longer in the same measure.
  const stretch = Math.max(1, total / sum(most));
  const limits = most.map((seconds) => seconds * stretch);
  let lengths = sections.map(({ start, end }) => end - start);
  for (const _round of sections) {
    const held = lengths.map((length, at) => Math.min(length, limits[at] ?? 0));
    const open = held.map((length, at) => (length < (limits[at] ?? 0) ? length : 0));
    const rest = total - sum(held);
    if (rest < 0.001 || sum(open) === 0) break;
    lengths = held.map((length, at) => length + (rest * (open[at] ?? 0)) / sum(open));
  }
  let end = sections[0]?.start ?? 0;
  return sections.map((section, at) => {
    const start = end;
    end = at === sections.length - 1 ? section.end : start + (lengths[at] ?? 0);
    return { ...section, start, end };
  });
};

const lengthOf = ({ start, end }: Slot): number => end - start;

/** Cuts fall on bars: a section may end up a little longer than it was to be, or by most of a bar. */
const SPARE_SECONDS = [1, 2, 3];

/** Cuts the music so that no section lasts longer than its clips, as far as there are enough. */
export const cutWithinFootage = (
  sections: SectionClips[],
  sources: Source[],
  cut: (sections: SectionClips[]) => Slot[],
): Slot[] => {
  const tries = SPARE_SECONDS.map((spare) => cut(withinFootage(sections, sources, spare)));
  const missingIn = (slots: Slot[]) => {
    const missing = sections.map((section) => {
      const own = slots.filter((slot) => slot.section === section.id);
      return Math.max(0, sum(own.map(lengthOf)) - secondsOf(section, sources));
    });
    return sum(missing);
  };
  return tries.reduce((best, next) => (missingIn(next) < missingIn(best) ? next : best));
};

const SHORTEST_SHOT = 1;

/** What is seen of a source, which may be less than the moment that was chosen. */
type Stretch = { source: Source; start: number; end: number };

const shownOf = ({ slot, moment: { source, start } }: Shot): Stretch => {
  return { source, start, end: start + lengthOf(slot) };
};

const HALF_A_FRAME = 0.5 / FILM_FPS;

/** Pictures come a second time, or only flash by; what `seen` shows twice is not these shots' fault. */
export const isScarce = (shots: Shot[], slots: Slot[], seen: Shot[]): boolean => {
  const shown = shots.map(shownOf);
  const before = seen.map(shownOf);
  const shortest = Math.min(SHORTEST_SHOT, ...slots.map(lengthOf));
  const isAgain = (one: Stretch, other: Stretch) =>
    one.source === other.source &&
    Math.min(one.end, other.end) - Math.max(one.start, other.start) > HALF_A_FRAME;
  return (
    shots.some(({ slot }) => lengthOf(slot) < shortest - 0.001) ||
    shown.some((one, at) =>
      [...before, ...shown.slice(at + 1)].some((other) => isAgain(one, other)),
    )
  );
};

/** Less than that is left out between two shots: the picture only stumbles. */
const STUMBLE_SECONDS = 1;

export const stumbles = (shots: Shot[]): boolean => {
  const shown = shots.map(shownOf);
  return shown.some(({ source, start }, at) => {
    const before = shown[at - 1];
    return before?.source === source && Math.abs(start - before.end) < STUMBLE_SECONDS;
  });
};

/** The longest stretch of a source that no shot shows. */
const longestFree = ({ watched }: Source, taken: Stretch[]): { from: number; to: number } => {
  const ends = [0, ...taken.map(({ end }) => end)];
  const stretches = ends.map((from) => {
    const starts = taken.filter(({ start, end }) => end > from && start >= from);
    const isTaken = taken.some(({ start, end }) => start <= from && from < end);
    const to = Math.min(watched.duration, ...starts.map(({ start }) => start));
    return { from, to: isTaken ? from : to };
  });
  return stretches.reduce((best, next) =>
    next.to - next.from > best.to - best.from ? next : best,
  );
};

/** Slots without another one between them, as one stretch of the film. */
const joinSlots = (slots: Slot[]): Slot[] => {
  const joined: Slot[] = [];
  for (const slot of slots) {
    const last = joined.at(-1);
    if (last && Math.abs(last.end - slot.start) < 0.001)
      joined[joined.length - 1] = { ...last, end: slot.end, beats: last.beats + slot.beats };
    else joined.push(slot);
  }
  return joined;
};

/** Each clip is held for as long as it lasts or has its share, up to a beat. */
export const holdShots = (
  slots: Slot[],
  sources: Source[],
  { beats, seen }: { beats: number[]; seen: Shot[] },
): Shot[] => {
  let taken = seen.map(shownOf);
  const shots: Shot[] = [];
  const freeOf = (source: Source) =>
    longestFree(
      source,
      taken.filter((other) => other.source === source),
    );
  const timesSeen = (source: Source) =>
    shots.filter(({ moment }) => moment.source === source).length;
  const openSources = () =>
    sources
      .map((source) => ({ source, ...freeOf(source) }))
      .filter(({ from, to }) => to - from >= SHORTEST_SHOT);

  for (const { end, ...stretch } of joinSlots(slots)) {
    let at = stretch.start;
    while (end - at > 0.001) {
      if (openSources().length === 0) taken = [];
      const all = openSources();
      // Every clip has its turn before one of them comes again.
      const fewest = Math.min(...all.map(({ source }) => timesSeen(source)));
      const open = all.filter(({ source }) => timesSeen(source) === fewest);
      const last = shots.at(-1)?.moment.source;
      const next = [...open, ...all].find(({ source }) => source !== last) ?? open[0];
      if (!next) return shots;
      const left = end - at;
      const most = Math.min(left, next.to - next.from);
      const wanted = Math.min(most, Math.max(MOMENT_SECONDS, left / open.length));
      const isEnd = (cut: number) => cut === end || end - cut >= SHORTEST_SHOT;
      const cuts = [...beats.map((beat) => Math.round(beat * FILM_FPS) / FILM_FPS), end];
      const possible = cuts.filter(
        (cut) => cut - at >= SHORTEST_SHOT && cut - at <= most + 0.001 && isEnd(cut),
      );
      const apart = (cut: number) => Math.abs(cut - at - wanted);
      const offBeat = left > most ? Math.min(at + most, end - SHORTEST_SHOT) : end;
      const cut = possible.length
        ? possible.reduce((best, other) => (apart(other) < apart(best) ? other : best))
        : Math.max(at + SHORTEST_SHOT, offBeat);
      const [start, stop] = [next.from, next.from + cut - at];
      const { source } = next;
      const moment = { ...rate(source.watched, start, stop), source, start, end: stop };
      shots.push({ slot: { ...stretch, start: at, end: cut }, moment });
      taken.push({ source, start, end: stop });
      at = cut;
    }
  }
  return shots;
};
