/*
 * Feeds castFilm made-up footage and music, so its rules can be checked without media files.
 * filmOf gives each section an equal part of the music and its own clips, whose measurements are
 * the same from beginning to end. The first test checks that the shots fill the film without gaps,
 * flashes, stumbles or repeated pictures; the second checks that marked moments keep their order.
 */
import { expect, test } from 'vitest';
import type { Source } from '../../footage/moments.ts';
import { castFilm } from './cast-film.ts';

const sourceOf = (file: string, section: string, duration: number): Source => {
  const measured = (value: number) => Array.from({ length: duration * 6 }, () => value);
  const watched = {
    ...{ duration, sharpness: measured(1), shake: measured(0), light: measured(0.5) },
    ...{ movement: measured(1), fineness: measured(1), sketches: [], faces: [] },
  };
  return { file, section, watched, slows: false, alike: '' };
};

/** Of so many seconds of music, and so many of each section's clips. */
const filmOf = async (seconds: number, lengths: number[][], settings = {}, bpm = 184) => {
  // At 184 beats a minute, 30 seconds give 92 beats about 0.326 s apart; a fraction of a beat at
  // the end is dropped.
  const beats = Array.from({ length: (seconds * bpm) / 60 }, (_, beat) => (beat * 60) / bpm);
  const sources = lengths.flatMap((own, place) =>
    own.map((length, at) => sourceOf(`${place}.${at}`, `${place}`, length)),
  );
  const sections = lengths.map((_own, place) => {
    const files = sources.filter(({ section }) => section === `${place}`).map(({ file }) => file);
    const part = seconds / lengths.length;
    const times = { start: place * part, end: (place + 1) * part };
    return { id: `${place}`, label: `${place}`, place, files, share: 1, ...times };
  });
  const downbeats = beats.filter((_beat, at) => at % 4 === 0);
  const music = {
    ...{ songs: [], duration: seconds, rhythm: { bpm, beats, downbeats } },
    ...{ turns: [], joins: [], strength: () => 0.5 },
  };
  // Footage is read only when a section is refused, so it stays empty here.
  return castFilm({ settings, music, sections, footage: [], sources });
};

test.each<[number, number[][], number?]>([
  [30, [[40], [12, 12, 12]]],
  [24, [[12], [12], [12]]],
  [48, [[9], [20, 15], [10, 10, 10]]],
  [60, [[7], Array(12).fill(6)]],
  [20, [[21], [3]]],
  [36, [[10], [12], [90]], 92],
  [36, [[6, 5, 6], Array(9).fill(12)], 100],
])('of few clips a film holds its shots longer: %d s of %j', async (seconds, lengths, bpm) => {
  // A row without a tempo passes undefined, which brings in the default of 184.
  const shots = await filmOf(seconds, lengths, {}, bpm);
  const shown = shots.map(({ slot, moment }) => {
    const length = slot.end - slot.start;
    return { file: moment.source.file, length, from: moment.start, to: moment.start + length };
  });
  let end = 0;
  for (const { slot } of shots) {
    expect(slot.start).toBeCloseTo(end);
    end = slot.end;
  }
  // A clip may follow itself only with a jump of more than a second, forwards or backwards: after
  // a shot ending at 13, one from 13.5 fails and one from 15 passes.
  for (const [at, { file, from }] of shown.entries()) {
    const before = shown[at - 1];
    if (before?.file === file) expect(Math.abs(from - before.to)).toBeGreaterThan(1);
  }
  expect(Math.min(...shown.map(({ length }) => length))).toBeGreaterThan(0.6);
  for (const [place, own] of lengths.entries()) {
    const files = shown.map(({ file }) => file).filter((file) => file.startsWith(`${place}.`));
    // A clip may come again only once every clip of its section has been seen.
    const areAllSeen = new Set(files).size === own.length;
    expect(areAllSeen || new Set(files).size === files.length).toBe(true);
  }
  for (const [at, one] of shown.entries())
    for (const other of shown.slice(at + 1))
      if (one.file === other.file)
        expect(Math.min(one.to, other.to) - Math.max(one.from, other.from)).toBeLessThan(0.04);
});

test.each<[string, number, number[][]]>([
  ['between other clips', 20, [[40, 8, 8], [30]]],
  ['where the others are held longer', 60, [[40, 5, 5], [30]]],
  ['also where the music has fewer cuts', 16, [[40], [30]]],
])('all marked moments of a clip are shown in its order, %s', async (_where, seconds, lengths) => {
  const marks = [5, 15, 25, 35];
  const shots = await filmOf(seconds, lengths, { momentPicks: { '0.0': marks } });
  const centres = shots.map(({ slot, moment }) => {
    // A mark counts as met when it is the middle of what the slot shows: 3 s from 3.5 on meet the
    // mark at 5. Rounding removes float noise before the exact comparison.
    const centre = moment.start + (slot.end - slot.start) / 2;
    return Number(centre.toFixed(6));
  });
  expect(centres.filter((centre) => marks.includes(centre))).toEqual(marks);
});
