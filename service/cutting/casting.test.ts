/*
 * Checks which moments of made-up footage land in which slots. `source` and `slots` build the
 * footage and the grid, and `cast` runs `castSlots` and then `arrange` with music of no strength;
 * tests that need other music or hand-made shots call `arrange` themselves. The order in which
 * sources are listed stands for the order of the day.
 */
import { expect, test } from 'vitest';
import type { Source } from '../footage/moments.ts';
import { rate } from '../footage/watching.ts';
import type { Slot } from '../songs/cut-map.ts';
import { arrange } from './arrangement.ts';
import { castSlots } from './casting.ts';
import { castDay } from './day.ts';

type Look = {
  sharp?: [number, number];
  alike?: string;
  movement?: number;
  fineness?: number;
  face?: number;
};

/** A source watched at six frames a second, sharp in the given seconds only. */
const source = (file: string, duration: number, look: Look = {}): Source => {
  const frames = Array.from({ length: Math.ceil(duration * 6) }, (_, frame) => frame / 6);
  const {
    sharp: [from, to] = [0, duration],
    alike = '',
    movement = 0.1,
    fineness = 0.1,
    face = duration,
  } = look;
  // Faces are sampled once in two seconds, at 1, 3, 5 and so on: with `face` at 8, a 12-second
  // source shows one at 9 and 11. Left at the duration, `face` gives none, since all frames lie
  // before it.
  return {
    ...{ file, section: 'party', slows: false, alike },
    watched: {
      duration,
      sharpness: frames.map((time) => (time >= from && time < to ? 0.1 : 0.001)),
      shake: frames.map(() => 0),
      light: frames.map(() => 0.5),
      movement: frames.map(() => movement),
      fineness: frames.map(() => fineness),
      sketches: [],
      faces: frames.filter((_, frame) => frame % 12 === 6).map((time) => time >= face),
    },
  };
};

/**
 * Six beats have no entry, so such a slot gets the kind `half` but keeps `beats` at 6, which is
 * what dividing goes by.
 */
const KINDS: Record<number, string> = { 1: 'quarter', 2: 'half', 4: 'bar', 8: '2_bars' };

/** Slots of so many beats, each of half a second. */
const slots = (...beats: number[]): Slot[] => {
  let end = 0;
  return beats.map((count, index) => {
    const start = end;
    end += count / 2;
    return {
      ...{ index, start, end, kind: KINDS[count] ?? 'half', beats: count },
      ...{ section: 'party', section_label: 'Party' },
    };
  });
};

const cast = async (wanted: Slot[], sources: Source[]) => {
  const shots = await castSlots(wanted, sources);
  return shots && arrange(shots, sources, () => 0);
};

// Expected are file and start second, in film order. In the third case the 4-second slot chooses
// first and only `a` is long enough for it, which leaves `b` for the 2-second one. In the last,
// the slot is divided down to single beats, and as even those find no moment, the whole cast is
// undefined.
test.each<[string, number[], Source[], string[] | undefined]>([
  ['the sharp part is taken', [8], [source('a', 12, { sharp: [6, 10] })], ['a 6']],
  ["someone's face comes before a view", [8], [source('a', 12, { face: 8 })], ['a 5']],
  ['long cuts get the long clips', [4, 8], [source('a', 6), source('b', 3)], ['b 0', 'a 0']],
  [
    'the day keeps its order',
    [6, 6],
    [source('a', 4, { sharp: [0, 1] }), source('b', 4)],
    ['a 0', 'b 0'],
  ],
  [
    'other footage comes before a second take',
    [6, 6],
    [
      ...['a', 'b'].map((file) => source(file, 4, { alike: 'g' })),
      source('c', 4, { sharp: [0, 1] }),
    ],
    ['a 0', 'c 0'],
  ],
  [
    'other footage comes before the same face from another camera',
    [6, 6],
    [
      source('a', 4, { alike: 'g', face: 0 }),
      source('b', 4, { alike: 'g', face: 0 }),
      source('c', 4),
    ],
    ['a 0', 'c 0'],
  ],
  [
    'another view of the same comes before the same clip again',
    [6, 6],
    [source('a', 8, { alike: 'g' }), source('b', 4, { alike: 'g', sharp: [0, 2.8] })],
    ['a 0', 'b 0'],
  ],
  ['a shot is seen twice rather than missing', [6, 6], [source('a', 4)], ['a 0', 'a 0']],
  ['no clip is long enough', [8], [source('a', 1.5)], undefined],
])('%s', async (_, beats, sources, expected) => {
  const shots = await cast(slots(...beats), sources);
  expect(shots?.map(({ moment }) => `${moment.source.file} ${moment.start}`)).toEqual(expected);
});

test('slots longer than all clips are divided on a beat, and nothing is seen twice', async () => {
  // Fifteen slots of 4 seconds: the two 9-second clips have room for two each, and the other
  // eleven become 22 halves of 2 seconds, for which 28 short clips are enough.
  const wanted = slots(...Array.from({ length: 15 }, () => 8));
  const short = Array.from({ length: 28 }, (_, clip) => source(`short ${clip}`, 3.5));
  const shots = (await cast(wanted, [source('a', 9), ...short, source('b', 9)])) ?? [];
  let end = 0;
  for (const { slot } of shots) {
    expect(slot.start).toBe(end);
    expect(slot.end - slot.start).toBe(slot.beats / 2);
    end = slot.end;
  }
  expect(end).toBe(wanted.at(-1)?.end);
  const moments = shots.map(({ moment }) => moment);
  for (const [index, { source, start, end }] of moments.entries()) {
    expect(end).toBeLessThanOrEqual(source.watched.duration);
    // A moment overlaps itself, so exactly one match means that no other shot shows any of it.
    const again = moments.filter(
      (other) => other.source === source && other.start < end && start < other.end,
    );
    expect(again).toHaveLength(1);
    expect(moments[index + 1]?.source).not.toBe(source);
  }
});

test('neighbours differ in clip, size and movement, and strong music gets strong movement', async () => {
  const near = { fineness: 0.05 };
  const far = { fineness: 2 };
  const fileOf = (shots: Awaited<ReturnType<typeof cast>>) =>
    shots?.map(({ moment }) => moment.source.file);
  const looks = [source('far 1', 4, far), source('far 2', 4, far)];
  const details = [source('near 1', 4, near), source('near 2', 4, near)];
  // Swapping the middle two costs 2 × 3 × (1/4)² = 0.375 for leaving the day's order. Two cuts
  // fewer between shots of like size have to outweigh that.
  const mixed = fileOf(await cast(slots(6, 6, 6, 6), [...looks, ...details])) ?? [];
  expect(mixed.map((file) => file.split(' ')[0])).toEqual(['far', 'near', 'far', 'near']);

  const long = source('long', 8);
  // Two pieces of `long` side by side cost 5, while moving `other` between them costs 2 × 3 ×
  // (1/3)², about 0.67.
  const apart = await cast(slots(6, 6, 6), [long, source('other', 4)]);
  expect(fileOf(apart)).toEqual(['long', 'other', 'long']);

  const few = [source('long', 60), source('b', 4), source('c', 4)];
  // With `b` and `c` shown once each, nine pieces of `long` remain, and two separators avoid a run
  // of four only as 3 + 3 + 3. A third piece in a row adds 2 to the cost, a fourth 4.
  const parted = await cast(slots(...Array.from({ length: 11 }, () => 8)), few);
  expect(fileOf(parted)?.join(' ')).not.toContain('long long long long');

  const calm = source('calm', 4, { movement: 0.01 });
  const wild = source('wild', 4, { movement: 2 });
  const shots = (await castSlots(slots(6, 6), [wild, calm])) ?? [];
  const toMusic = await arrange(shots, [wild, calm], (start) => (start === 0 ? 0 : 1));
  expect(fileOf(toMusic)).toEqual(['calm', 'wild']);
});

test('a clip is never told backwards, however strong the music', async () => {
  const take = source('take', 60);
  // Movement runs 1, 0, 1, 0 against music of 0, 1, 0, 1, so the swaps for cost pull neighbours
  // out of order; the last pass of `arrange` has to put the starts back.
  const shots = slots(6, 6, 6, 6, 6, 6).map((slot, place) => {
    const [start, end] = [place * 10, place * 10 + 3];
    const moment = { ...rate(take.watched, start, end), source: take, start, end };
    return { slot, moment: { ...moment, movement: 1 - (place % 2) } };
  });
  const told = await arrange(shots, [take], (start) => (start / 3) % 2);
  expect(told.map(({ moment }) => moment.start)).toEqual([0, 10, 20, 30, 40, 50]);
});

test('a film without sections tells all of the day, though its party is the sharpest', async () => {
  const hours = ['dress', 'letter', 'rings', 'kiss', 'cake', 'toast', 'dance', 'band', 'lights'];
  const day = hours.map((file, hour) => source(`${file}.mp4`, 4, { sharp: [0, hour < 5 ? 2 : 4] }));
  // Nine usable clips for four slots make two parts, with the border at round(9 / 2) = 5: the
  // first two slots choose among the first five clips, the last two among the other four.
  const shots = await castDay(slots(8, 8, 8, 8), day, () => 0);
  const shown = shots?.map(({ moment }) => day.indexOf(moment.source)) ?? [];
  expect(shown).toEqual(shown.toSorted((a, b) => a - b));
  expect(shown.filter((hour) => hour < 5)).toHaveLength(2);
});
