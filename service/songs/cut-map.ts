import type { Fields } from '../ground/fields.ts';
import { refuse } from '../ground/refusal.ts';

export type Slot = {
  index: number;
  start: number;
  end: number;
  kind: string;
  beats: number;
  section: string;
  section_label: string;
  transition_start?: true;
  transition_end?: true;
};

export type Section = { id: string; label: string; start: number; end: number };

export type ContractPlan = {
  song: string;
  duration: number;
  bpm: number;
  beats: number[];
  downbeats: number[];
  sections: Section[];
  /** Where the music turns: a cut always falls there. */
  turns: number[];
  /** Kinds a section had before, kept in their order. */
  kinds: Record<string, string[]>;
  trailingSilence: number;
  silences: { start: number; end: number }[];
  /** Where one song gives way to the next. */
  joins: number[];
};

export const KIND_BEATS: Record<string, number> = {
  quarter: 1,
  half: 2,
  full: 4,
  bar: 4,
  '1.25_bars': 5,
  '1.5_bars': 6,
  '2_bars': 8,
};
const BEATS_KIND: Record<number, string> = {
  1: 'quarter',
  2: 'half',
  4: 'bar',
  5: '1.25_bars',
  6: '1.5_bars',
  8: '2_bars',
};
const BEATS_IN_BAR = 4;
const LONGEST_USUAL_SHOT = 4.5;

/**
 * Cuts fill a stretch in the usual length; what is left over is spread rather than made tiny, and
 * lies where it keeps the other cuts on the bars.
 */
const spread = (beats: number, usual: number, startsOnBar: boolean): number[] => {
  const sizes = Object.keys(BEATS_KIND).map(Number);
  const costOf = (size: number) =>
    ((size - usual) / usual) ** 2 + (size % BEATS_IN_BAR === 0 ? 0 : 0.2) + (size === 1 ? 1 : 0);
  const best: { cost: number; size: number }[] = [{ cost: 0, size: 0 }];
  for (let total = 1; total <= beats; total++) {
    const choices = sizes
      .filter((size) => size <= total)
      .map((size) => ({ size, cost: costOf(size) + (best[total - size]?.cost ?? 0) }));
    best.push(choices.reduce((a, b) => (b.cost < a.cost ? b : a)));
  }
  const result: number[] = [];
  for (let left = beats; left > 0; left -= result.at(-1) ?? left)
    result.push(best[left]?.size ?? left);
  const offBar = (size: number) => (size % BEATS_IN_BAR === 0 ? 0 : 1);
  return result.sort((a, b) => (offBar(a) - offBar(b)) * (startsOnBar ? 1 : -1) || b - a);
};

const repeatKinds = (beats: number, kinds: string[]): number[] => {
  const result: number[] = [];
  for (let left = beats, turn = 0; left > 0; turn++) {
    const wanted = KIND_BEATS[kinds[turn % kinds.length] ?? ''] ?? 2;
    const fitting = wanted <= left ? wanted : ([4, 2].find((size) => size <= left) ?? 1);
    // A last single beat is too short to be seen: the shot before it takes it in.
    const taken = left - fitting === 1 && left in BEATS_KIND ? left : fitting;
    result.push(taken);
    left -= taken;
  }
  return result;
};

const nearestIndex = (grid: number[], time: number, from: number, to: number): number => {
  let nearest = from;
  for (let index = from; index <= to; index++)
    if (Math.abs((grid[index] ?? 0) - time) < Math.abs((grid[nearest] ?? 0) - time))
      nearest = index;
  return nearest;
};

/** Every place a cut may fall: the film's first frame, each beat, the end of the sound. */
const cutGrid = ({ beats, bpm, duration }: ContractPlan, soundEnd: number): number[] => {
  const gap = bpm > 0 ? 60 / bpm : 0;
  if (beats.length < 2 && gap === 0) refuse(422, 'This song has no beats to cut to.');
  const pulse =
    beats.length >= 2
      ? beats
      : Array.from({ length: Math.floor(duration / gap) }, (_, beat) => beat * gap);
  const usual = gap || ((pulse.at(-1) ?? 0) - (pulse[0] ?? 0)) / (pulse.length - 1);
  const inside = pulse.filter((time) => time > usual / 2 && time < soundEnd - usual / 2);
  return [0, ...inside, soundEnd];
};

/** The last picture gives way to black while the song rings out, on a bar if one is near. */
const endOfPicture = (
  grid: number[],
  isBar: (time: number) => boolean,
  soundEnd: number,
  earliest: number,
): number => {
  const candidates = grid.filter(
    (time) => time <= soundEnd - 0.5 && time >= soundEnd - 4 && time > earliest,
  );
  return candidates.filter(isBar).at(-1) ?? candidates.at(-1) ?? soundEnd;
};

/** The bar nearest to a time when it is at most half a bar away, else the nearest beat. */
const nearestCut = (
  grid: number[],
  isBar: (time: number) => boolean,
  time: number,
  from: number,
  to: number,
): number => {
  const beat = nearestIndex(grid, time, from, to);
  const near = [0, 1, -1, 2, -2].map((shift) => beat + shift);
  return near.find((index) => index >= from && index <= to && isBar(grid[index] ?? 0)) ?? beat;
};

export const buildContract = (plan: ContractPlan): Fields => {
  const { sections, duration, bpm, turns } = plan;
  const silent = plan.trailingSilence >= 1 && plan.trailingSilence < duration;
  const soundEnd = silent ? duration - plan.trailingSilence : duration;
  const whole = cutGrid(plan, soundEnd);
  // Beats and downbeats may have been rounded apart on their way here.
  const hundredth = (time: number) => Math.round(time * 100);
  const bars = new Set(
    plan.downbeats.flatMap((time) => [-1, 0, 1].map((d) => hundredth(time) + d)),
  );
  const isBar = (time: number) => bars.has(hundredth(time));
  const pictureEnd = endOfPicture(whole, isBar, soundEnd, (sections.at(-1)?.start ?? 0) + 1);
  const grid = whole.filter((time) => time <= pictureEnd);
  const last = grid.length - 1;
  if (last < sections.length) refuse(422, 'The song is too short for this many sections.');

  // Each inner boundary goes to a near cut that leaves every section at least one.
  const bounds = [0];
  for (const [index, section] of sections.slice(0, -1).entries()) {
    const from = (bounds.at(-1) ?? 0) + 1;
    const to = last - (sections.length - 1 - index);
    bounds.push(nearestCut(grid, isBar, section.end, from, to));
  }
  bounds.push(last);

  const usual = [8, 4, 2].find((beats) => (beats * pictureEnd) / last <= LONGEST_USUAL_SHOT) ?? 1;
  const turnIndexes = new Set(turns.map((time) => nearestIndex(grid, time, 0, last)));
  const slots: Slot[] = [];
  const contentSections = sections.map((section, index) => {
    const from = bounds[index] ?? 0;
    const to = bounds[index + 1] ?? last;
    const first = slots.length;
    const kinds = plan.kinds[section.id] ?? [];
    const stops = [...turnIndexes].filter((turn) => turn > from + 1 && turn < to - 1);
    const marks = kinds.length > 0 ? [from, to] : [from, ...stops.sort((a, b) => a - b), to];
    for (const [place, end] of marks.slice(1).entries()) {
      let at = marks[place] ?? from;
      const sizes =
        kinds.length > 0
          ? repeatKinds(end - at, kinds)
          : spread(end - at, usual, isBar(grid[at] ?? 0));
      for (const beats of sizes) {
        slots.push({
          index: slots.length,
          start: grid[at] ?? 0,
          end: grid[at + beats] ?? pictureEnd,
          kind: BEATS_KIND[beats] ?? 'half',
          beats,
          section: section.id,
          section_label: section.label || section.id,
          ...(turnIndexes.has(at) && at > 0 && { transition_start: true as const }),
          ...(turnIndexes.has(at + beats) && { transition_end: true as const }),
        });
        at += beats;
      }
    }
    return {
      id: section.id,
      label: section.label,
      start: grid[from],
      end: grid[to],
      requested_start: section.start,
      requested_end: section.end,
      slot_start_index: first,
      slot_count: slots.length - first,
    };
  });

  const blackouts = plan.silences
    .filter(({ start, end }) => plan.joins.some((join) => join > start - 1 && join < end + 1))
    .map(({ start, end }) => ({ start: Math.max(0, start), end: Math.min(end, pictureEnd) }))
    .filter(({ start, end }) => end > start);
  return {
    song: plan.song,
    song_duration: duration,
    bpm,
    slots,
    slot_count: slots.length,
    timeline_end: pictureEnd,
    content_sections: contentSections,
    // What a new map for other sections is made of.
    music_analysis: {
      bpm,
      beats: plan.beats,
      downbeats: plan.downbeats,
      segments: turns,
      joins: plan.joins,
    },
    song_ending: {
      schema: 1,
      fps: 25,
      video_end: pictureEnd,
      audio_end: soundEnd,
      output_end: silent ? soundEnd + 0.5 : soundEnd,
      join_blackouts: blackouts,
    },
  };
};
