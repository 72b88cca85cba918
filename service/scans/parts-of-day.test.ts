/*
 * Checks findPartsOfDay against made-up wedding days whose parts are known beforehand. Tables of
 * looks are spread into clips by filmed and scored by judge, which numbers the clips by position
 * and so makes that the order of filming. filmDay instead draws whole days with times, pauses and
 * long recordings from a seed. The parts are guessed, so the tests on whole days ask for a share
 * of right clips, not for all.
 */
import { expect, test } from 'vitest';
import { createChance } from '../../tests/support/chance.ts';
import { findPartsOfDay, type Mood } from './parts-of-day.ts';

const PARTS = ['preparation', 'outdoor', 'reception', 'ceremony', 'party'];
const SECTIONS = PARTS.map((id) => ({ id, label: id.toUpperCase() }));

/** Light, green and warmth of each part. */
type Day = [number, number, number][];

/**
 * The rows of the last day are all the same, so that little but the order of its clips can divide
 * it.
 */
const DAYS: Record<string, Day> = {
  'plain daylight': [
    [0.6, 0, 0.03],
    [0.55, 0.03, 0],
    [0.5, 0, 0.04],
    [0.5, 0.01, 0.02],
    [0.2, -0.05, 0.02],
  ],
  rain: [
    [0.5, 0, 0.08],
    [0.42, 0.02, -0.04],
    [0.4, 0, 0.1],
    [0.4, 0, 0.08],
    [0.2, -0.06, 0],
  ],
  'an evening wedding': [
    [0.45, 0, 0.1],
    [0.25, 0, 0.02],
    [0.25, -0.01, 0.15],
    [0.28, -0.01, 0.14],
    [0.15, -0.07, 0],
  ],
  'one look from morning to night': PARTS.map(() => [0.5, 0, 0]),
};

/** How many clips of each part were filmed, for a day that is not even. */
const CLIPS = [20, 16, 14, 24, 36];

const filmed = (day: Day) =>
  day.flatMap(([light, green, warmth], part) =>
    Array.from({ length: CLIPS[part] ?? 0 }, (_, clip) => {
      // A sine scatters the clips the same way on each run: light by up to 0.12 and green by up to
      // 0.02, while clip 0 of the first part keeps its row unchanged.
      const waver = Math.sin(clip * 2.4 + part);
      const mood: Mood = { light: light + 0.12 * waver, green: green + 0.02 * waver, warmth };
      return { part: PARTS[part], mood };
    }),
  );

const clipsOf = (name: string) => filmed(DAYS[name] ?? []);

const judge = (clips: (ReturnType<typeof filmed>[number] & { filmed?: number })[]) => {
  const glimpses = clips.map(({ mood, filmed }, at) => ({
    ...{ id: at + 1, mood, filmed },
    goesOn: false,
  }));
  const found = findPartsOfDay(glimpses, SECTIONS);
  const right = clips.filter(({ part }, at) => found.get(at + 1) === part).length / clips.length;
  const each = PARTS.map((id) => [...found.values()].filter((part) => part === id).length);
  return { right, least: Math.min(...each) };
};

test.each(Object.keys(DAYS))('%s: every section gets clips, and most are its own', (name) => {
  const { right, least } = judge(clipsOf(name));
  expect(right).toBeGreaterThan(0.6);
  // The 110 clips give five sections 22 each on average; LEAST_SHARE leaves each at least 0.6 of
  // that, 13.2, rounded down.
  expect(least).toBeGreaterThanOrEqual(13);
});

// Only days with different looks: in the fourth little but time tells the parts apart, and here
// the time is wrong.
test.each(Object.keys(DAYS).slice(0, 3))(
  '%s, and one camera of three has a wrong clock: all its clips come first',
  (name) => {
    const isWrong = (_clip: unknown, at: number) => at % 3 === 0;
    const clips = clipsOf(name);
    const inOrder = clips.filter((clip, at) => !isWrong(clip, at));
    const { right, least } = judge([...clips.filter(isWrong), ...inOrder]);
    expect(right).toBeGreaterThan(0.6);
    expect(least).toBeGreaterThanOrEqual(13);
  },
);

test.each([
  PARTS,
  ['preparation', 'outdoor', 'ceremony', 'reception', 'party'],
  ['preparation', 'ceremony', 'outdoor', 'reception', 'party'],
])('a bright day whose cameras paused between %s, %s, %s, %s and %s is told right', (...order) => {
  const looks: Record<string, Day[number]> = {
    preparation: [0.7, 0, 0.06],
    outdoor: [0.65, 0.05, 0.14],
    reception: [0.42, -0.01, 0.15],
    ceremony: [0.52, 0.01, 0.1],
    party: [0.22, -0.06, 0.02],
  };
  const clips = filmed(order.map((part) => looks[part] as Day[number])).map(
    ({ part = '', mood }, at) => {
      // The clips are named by PARTS, so the name tells only the place; order says what was filmed
      // there.
      const place = PARTS.indexOf(part);
      // Clips are 120 seconds apart and each new part waits 1800 more: clip 19 is at 2280, clip 20
      // at 4200.
      return { part: order[place], mood, filmed: 120 * at + 1800 * place };
    },
  );
  expect(judge(clips).right).toBeGreaterThanOrEqual(0.9);
});

/** Light, green and warmth of photographs of each part. */
const PICTURES: Record<string, Day> = {
  preparation: [
    [0.88, 0.01, 0.05],
    [0.69, -0.02, 0.09],
    [0.75, 0.02, 0.09],
    [0.85, 0, 0.1],
  ],
  outdoor: [
    [0.76, 0.05, 0.28],
    [0.68, 0.02, 0.26],
    [0.73, 0.1, 0.17],
    [0.72, 0.09, 0.19],
    [0.69, 0.07, 0.22],
  ],
  reception: [
    [0.6, 0, 0.16],
    [0.48, -0.02, 0.11],
    [0.49, -0.03, 0.15],
    [0.4, -0.03, 0.18],
  ],
  ceremony: [
    [0.78, 0.02, 0.19],
    [0.74, 0.07, 0.14],
    [0.67, 0.06, 0.12],
    [0.65, -0.01, 0.16],
  ],
  party: [
    [0.31, -0.3, -0.11],
    [0.62, -0.02, -0.07],
    [0.36, -0.02, 0.18],
    [0.33, 0.03, -0.26],
    [0.19, -0.04, 0.05],
  ],
};
/**
 * The USUAL_DAYS without the couple, so the true order of a drawn day has a strangeness of 0 or 1.
 */
const ORDERS = [
  PARTS,
  ['preparation', 'outdoor', 'ceremony', 'reception', 'party'],
  ['preparation', 'ceremony', 'outdoor', 'reception', 'party'],
];

/** A day of 5 to 35 clips for each part, with pauses between them, in weather of its own. */
const filmDay = (seed: number) => {
  const chance = createChance(seed);
  const between = (least: number, most: number) =>
    least + ((most - least) * chance.below(1000)) / 1000;
  const [exposure, tint] = [between(0.65, 1.05), between(-0.04, 0.04)];
  let filmed = 0;
  return chance.of(ORDERS).flatMap((part) => {
    filmed += between(600, 6000);
    const clips = chance.below(31) + 5;
    // A part lasts about 20 minutes to two hours: 20 clips in 4000 seconds give a pace of 200 and
    // steps of 60 to 340.
    const pace = between(1200, 7200) / clips;
    // The ceremony's clip at this place gets 24 to 173 ranges, more than LONG_TAKE; other parts
    // draw the number without using it.
    const takes = chance.below(clips);
    return Array.from({ length: clips }, (_, clip) => {
      filmed += pace * between(0.3, 1.7);
      const [light, green, warmth] = chance.of(PICTURES[part] as Day);
      const mood: Mood = {
        light: exposure * light + between(-0.1, 0.1),
        green: exposure * green + between(-0.02, 0.02),
        warmth: exposure * warmth + tint + between(-0.04, 0.04),
      };
      // Of the vows at least one camera has all.
      const ranges = part === 'ceremony' && clip === takes ? 24 + chance.below(150) : 1;
      return { part, mood, filmed, ranges };
    });
  });
};

test('of thirty days of all kinds none has two parts swapped, and nine clips of ten are right', () => {
  const days = Array.from({ length: 30 }, (_, day) => {
    const clips = filmDay(day + 1);
    // Thousandths keep the ranges of a clip in order and below the next clip: 7, 7.001 and so on
    // to at most 7.172. The whole number is the first range, by which the clip is looked up.
    const glimpses = clips.flatMap(({ mood, filmed, ranges }, at) =>
      Array.from({ length: ranges }, (_, range) => ({
        ...{ id: at + range / 1000, mood, filmed: filmed + 10 * range, goesOn: range > 0 },
      })),
    );
    const found = findPartsOfDay(glimpses, SECTIONS);
    const share = (part: string, as: string) => {
      const own = [...clips.keys()].filter((at) => clips[at]?.part === part);
      return own.filter((at) => found.get(at) === as).length / own.length;
    };
    // Both parts must have lost more than half of their clips to each other; comparing the names
    // takes each pair once.
    const swapped = PARTS.flatMap((one) =>
      PARTS.filter((other) => one < other && share(one, other) > 0.5 && share(other, one) > 0.5),
    );
    const right = clips.filter(({ part }, at) => found.get(at) === part).length;
    return { day, swapped, right, all: clips.length };
  });
  expect(days.filter(({ swapped }) => swapped.length > 0)).toEqual([]);
  const sum = (of: 'right' | 'all') => days.reduce((total, day) => total + day[of], 0);
  expect(sum('right') / sum('all')).toBeGreaterThan(0.9);
});

test('a ceremony before the pictures outdoors is found where it was', () => {
  const looks: Day = [
    [0.75, 0, 0.07],
    [0.5, -0.01, 0.13],
    [0.65, 0.08, 0.2],
    [0.35, -0.03, 0.2],
    [0.25, -0.08, 0],
  ];
  // A usual order but not the first of USUAL_DAYS, so it must win by its looks against a cost of
  // 0.006 for each recording.
  const order = ['preparation', 'ceremony', 'outdoor', 'reception', 'party'];
  const clips = filmed(looks).map(({ part = '', mood }) => ({
    part: order[PARTS.indexOf(part)],
    mood,
  }));
  expect(judge(clips).right).toBeGreaterThan(0.7);
});

test('a long recording is one clip, and a few clips are enough for as many sections', () => {
  const mood = { light: 0.5, green: 0, warmth: 0 };
  // Ids 1 to 64 for five recordings: the fourth has 4 to 63.
  const ranges = [1, 1, 1, 60, 1].flatMap((length) =>
    Array.from({ length }, (_, range) => ({ mood, goesOn: range > 0 })),
  );
  const found = findPartsOfDay(
    ranges.map((range, at) => ({ id: at + 1, ...range })),
    SECTIONS,
  );
  // Five recordings leave one for each section, since a least of 0.6 rounds down to 0 and is
  // raised to 1. The first and last range of the long one must agree.
  expect([1, 2, 3, 4, 63, 64].map((id) => found.get(id))).toEqual([
    ...PARTS.slice(0, 4),
    ...PARTS.slice(3),
  ]);
});
