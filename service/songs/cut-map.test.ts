/*
 * Builds contracts from invented songs and checks what must hold for all of them, rather than
 * comparing whole results. The plan helper makes a regular pulse from a tempo, a length and
 * section starts; joined puts two such pulses one after the other. The first test runs many shapes
 * of song through buildContract and walks its slots in order. The second pins down a turn in the
 * music and the refusal of too many sections.
 */
import { expect, test } from 'vitest';
import { buildContract, KIND_BEATS, type Slot } from './cut-map.ts';

/**
 * The pulse starts at 0.3 s, so no beat coincides with the film's first frame. At 120 beats a
 * minute and 12 s, floor(11.7 / 0.5) gives 23 beats, from 0.3 to 11.3 s. Bars begin on the second
 * beat, 0.8 s, so code that takes the first beat for a bar would show.
 */
const plan = (bpm: number, duration: number, bounds: number[]) => {
  const beat = 60 / bpm;
  const beats = Array.from(
    { length: Math.floor((duration - 0.3) / beat) },
    (_, n) => 0.3 + n * beat,
  );
  return {
    ...{ song: 'song.mp3', duration, bpm, beats, turns: [], kinds: {}, silences: [], joins: [] },
    downbeats: beats.filter((_, index) => index % 4 === 1),
    sections: bounds.map((start, index) => ({
      ...{ id: `s${index}`, label: '', start, end: bounds[index + 1] ?? duration },
    })),
    trailingSilence: 0,
  };
};

/** The first song's beats up to a time, then those of another. */
const joined = (until: number, from: number, [bpm, next]: [number, number]) => {
  // The second song is made as if it began at zero and then moved by the join time, so its first
  // beat lies 0.3 s after the join. With 47 and 55 this leaves about nine seconds without a beat,
  // which the grid has to fill.
  const [first, second] = [plan(bpm, until, [0]), plan(next, 100 - from, [0])];
  const later = (times: number[]) => times.map((time) => from + time);
  return {
    ...plan(bpm, 100, [0, 40]),
    beats: [...first.beats, ...later(second.beats)],
    downbeats: [...first.downbeats, ...later(second.downbeats)],
    joins: [from],
  };
};

// Section starts of 0, 0.2 and 0.4 s lie closer than one beat of 0.5 s, so each has to be pushed
// to a later cut. At 66 beats a minute, 2_bars would last 7.3 s and 1.5_bars 5.5 s, so both fall
// back to shorter shots.
test.each([
  ['a slow song', plan(62, 200, [0, 50, 120])],
  ['a fast song', plan(174, 61.3, [0, 30])],
  ['a song without beats', { ...plan(120, 30, [0, 10]), beats: [], downbeats: [] }],
  ['sections shorter than a bar', plan(120, 12, [0, 0.2, 0.4, 5, 11.9])],
  ['turns and silence', { ...plan(128, 90, [0, 40]), turns: [20.1, 61], trailingSilence: 3 }],
  ['two songs that meet between their beats', joined(50.1, 50.05, [75, 160])],
  ['two songs with a pause between them', joined(47, 55, [128, 70])],
  ['kinds kept from before', { ...plan(100, 60, [0, 30]), kinds: { s0: ['half', 'bar'] } }],
  [
    'kinds of a faster song',
    { ...plan(66, 90, [0, 41]), kinds: { s0: ['2_bars'], s1: ['1.5_bars'] } },
  ],
])('the cuts of %s fill the film without a gap', (_, given) => {
  const contract = buildContract(given);
  const slots = contract.slots as Slot[];
  const ending = contract.song_ending as Record<string, number>;
  expect(slots[0]?.start).toBe(0);
  for (const [index, slot] of slots.entries()) {
    // Exact equality holds because an end and the next start are read from the same grid entry.
    expect(slot.end).toBe(slots[index + 1]?.start ?? ending.video_end);
    expect(slot.end - slot.start).toBeGreaterThan(0.2);
    // A shot of several beats may last four seconds and one frame; the limit leaves a little room
    // above that.
    expect(slot.end - slot.start).toBeLessThan(4.2);
    // Whole frames: however the lengths are summed up, the film ends where it is to end.
    expect(slot.end * 25).toBeCloseTo(Math.round(slot.end * 25), 6);
    expect(slot.beats).toBe(KIND_BEATS[slot.kind]);
  }
  const sections = contract.content_sections as { id: string; slot_count: number }[];
  expect(sections.map(({ id }) => id)).toEqual(given.sections.map(({ id }) => id));
  for (const { id, slot_count } of sections)
    expect([slot_count > 0, slots.filter(({ section }) => section === id).length]).toEqual([
      true,
      slot_count,
    ]);
  expect(ending.audio_end).toBe(given.duration - given.trailingSilence);
  // The picture normally ends on a cut 0.5 to 4 s before the sound does. Without one it ends at
  // the last grid point, which is rounded down to a frame and so cannot pass the sound.
  expect(ending.video_end).toBeLessThanOrEqual(ending.audio_end ?? 0);
});

// Beat 41 lies at 0.3 + 41 * 0.5 = 20.8 s, which is frame 520 at 25 a second, so rounding leaves
// it unchanged. It also begins a bar and might get a cut anyway, hence the check of the transition
// mark.
test('a cut falls where the music turns, and more sections than beats are refused', () => {
  const given = plan(120, 60, [0]);
  const slots = buildContract({ ...given, turns: [20.8] }).slots as Slot[];
  expect(slots.some(({ start, transition_start }) => start === 20.8 && transition_start)).toBe(
    true,
  );
  // Seven beats in 8 s give far fewer cuts than the 40 sections need at one shot each.
  const many = Array.from({ length: 40 }, (_, index) => index / 10);
  expect(() => buildContract(plan(60, 8, many))).toThrow('too short');
});
