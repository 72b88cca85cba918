/*
 * Checks what wishes in plain words do to a finished film: which clips it shows afterwards, and
 * what is reported for each request. The film is made up of three parts with four clips each, of
 * which two are shown. Every case starts from the same shots, and must leave their slots as they
 * were.
 */
import { expect, test } from 'vitest';
import type { Shot } from '../../cutting/casting.ts';
import type { Source } from '../../footage/moments.ts';
import { rate, type Watched } from '../../footage/watching.ts';
import { BLANK_JOB } from '../../jobs/job.ts';
import { followFilmWishes } from './film-wishes.ts';

const DURATION = 6;
/**
 * All clips share this one object without measurements, so none of them rates better than another.
 */
const watched: Watched = {
  duration: DURATION,
  ...{ sharpness: [], shake: [], light: [], movement: [], fineness: [], sketches: [], faces: [] },
};
/**
 * The first letters must differ, since they name the clips: O1.MP4, C1.MP4, P1.MP4.
 */
const PARTS = ['outdoor', 'ceremony', 'party'];
/** The first two clips of each part are in the film, the third and fourth are not. */
const sources: Source[] = PARTS.flatMap((section) =>
  [1, 2, 3, 4].map((clip) => ({
    ...{ file: `${section[0]}${clip}.mp4`.toUpperCase(), section, watched },
    ...{ slows: false, alike: '' },
  })),
);
/**
 * Places 0 and 1 of every four give O1 O2 C1 C2 P1 P2, in slots of three seconds from 0 to 18.
 */
const shots = sources
  .filter((_, place) => place % 4 < 2)
  .map((source, index): Shot => {
    const [start, end] = [index * 3, index * 3 + 3];
    const slot = { index, start, end, kind: 'bar', beats: 4 };
    return {
      slot: { ...slot, section: source.section, section_label: source.section },
      moment: { ...rate(watched, 1, 4), source, start: 1, end: 4 },
    };
  });
/**
 * All twelve clips, not just the six shown, so that a wish can bring in C3 or P3.
 */
const footage = sources.map(({ file, section }, place) => ({ file, section, place, size: 1 }));

// Each case has the wish, the clips expected in order, and the requests with their status. Leaving
// out the ceremony puts O3 and P3 into its two slots, while P1 and P2 stay where they were. A
// request that names an unknown clip, P9.mp4, is unavailable as a whole, so P1 stays too.
test.each<[string, string, [string, string][]]>([
  [
    'No drone shots. No party.',
    'O1 O2 C1 C2 C3 C4',
    [
      ['No drone shots.', 'unavailable'],
      ['No party.', 'applied'],
    ],
  ],
  [
    'Please leave out the ceremony',
    'O1 O2 O3 P3 P1 P2',
    [['Please leave out the ceremony', 'applied']],
  ],
  ['More of the party', 'O1 O2 C1 P3 P1 P2', [['More of the party', 'applied']]],
  ['Without P1 and P9.mp4', 'O1 O2 C1 C2 P1 P2', [['Without P1 and P9.mp4', 'unavailable']]],
  [
    "Please don't leave out the ceremony, but no party",
    'O1 O2 C1 C2 C3 C4',
    [
      ["Please don't leave out the ceremony", 'applied'],
      ['no party', 'applied'],
    ],
  ],
  [
    'Show the cake at the party',
    'O1 O2 C1 C2 P1 P2',
    [['Show the cake at the party', 'unavailable']],
  ],
  ['Without P1', 'O1 O2 C1 C2 P3 P2', [['Without P1', 'applied']]],
  ['Show the ceremony', 'O1 O2 C1 C2 P1 P2', [['Show the ceremony', 'applied']]],
  ['Another shot at 0:02', 'O1 O2 C1 C2 P1 P2', [['Another shot at 0:02', 'unavailable']]],
  ['', 'O1 O2 C1 C2 P1 P2', []],
])('%s', (text, expected, reports) => {
  const job = { ...BLANK_JOB, id: 'job_1' };
  const film = followFilmWishes({ text, hasPictures: false }, job, { shots, footage, sources });
  const shown = film.shots.map(({ moment }) => moment.source.file.replace('.MP4', ''));
  expect(shown.join(' ')).toBe(expected);
  expect(film.reports.map(({ request, status }) => [request, status])).toEqual(reports);
  // Wishes may change the clips but not the cuts, which keep their times, sections and order.
  expect(film.shots.map(({ slot }) => slot)).toEqual(shots.map(({ slot }) => slot));
  for (const { slot, moment } of film.shots) {
    // A moment must fill its slot, and must not run past the end of its clip.
    expect(moment.end - moment.start).toBeGreaterThanOrEqual(slot.end - slot.start);
    expect(moment.end).toBeLessThanOrEqual(DURATION);
  }
});
