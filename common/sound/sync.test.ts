/*
 * Checks that recordings are placed rightly on each other's clocks, using made-up loudness instead
 * of audio files. An hour of speech is the truth: heardFar takes a clip from a known second, with
 * known drift, noise or echo, createReference prepares what it is placed against, and the answer
 * is compared with the known numbers. Other tests demand a refusal where the sound tells no single
 * place.
 */
import { expect, test } from 'vitest';
import { heardFar, songLoudness, speechLoudness } from '../../tests/support/speech.ts';
import { alignRecorders } from './align-recorders.ts';
import { createEnvelope, ENVELOPE_RATE } from './envelope.ts';
import { chooseMatches } from './recorder-matches.ts';
import { robustSyncProfile } from './sync-profile.ts';
import { createReference } from './sync-reference.ts';

const HOUR = speechLoudness(3600, 7);
const cut = (from: number, to: number) =>
  HOUR.slice(Math.round(from * ENVELOPE_RATE), Math.round(to * ENVELOPE_RATE));
/**
 * Shared by several tests. It keeps spectra by stretch length, so a later clip may reuse what an
 * earlier one computed.
 */
const recorder = createReference(HOUR);

test('an envelope does not depend on how its sound was cut into chunks', () => {
  // 80 samples make one value, the mean of their sizes without sign: 0 to 79 average 39.5, times
  // 90. The last 79 samples fill no value and must leave none. Chunks of 1, 7 and 161 bytes also
  // cut through the two bytes of a sample.
  const samples = Int16Array.from({ length: 80 * 3 + 79 }, (_, at) => (at % 2 ? -1 : 1) * at * 90);
  const bytes = new Uint8Array(samples.buffer);
  const measured = [bytes.length, 1, 7, 161].map((size) => {
    const envelope = createEnvelope();
    for (let at = 0; at < bytes.length; at += size) envelope.add(bytes.subarray(at, at + size));
    return [...envelope.values()];
  });
  expect(measured[0]).toEqual([39.5, 119.5, 199.5].map((mean) => mean * 90));
  for (const other of measured) expect(other).toEqual(measured[0]);
});

test.each([
  { name: 'of 8 seconds', from: 1234.56, seconds: 8 },
  { name: 'of 12 seconds, as loud as its own noise', from: 3000, seconds: 12, noise: 0.5 },
  { name: 'of a minute', from: 17.3, seconds: 60 },
  { name: 'from the back of a church', from: 700, seconds: 40, echo: 4 },
  { name: 'whose clock is wrong', from: 2400, seconds: 120, drift: 0.0005 },
  { name: 'of 40 minutes, on a usual clock', from: 600, seconds: 2400, drift: -0.0001 },
  { name: 'that began before the recorder', from: -20, seconds: 60 },
  { name: 'that went on after the recorder', from: 3560, seconds: 90 },
])('finds the place of a clip $name', ({ name: _name, ...hearing }) => {
  const { from, seconds, drift = 0 } = hearing;
  const found = alignRecorders(heardFar(HOUR, hearing), [recorder]);
  expect(Math.abs(found.offset - from)).toBeLessThan(0.02);
  // Offset and drift are judged together at the clip's end. 2400 seconds from 600 at a drift of
  // -0.0001 end at 2999.76, so a drift taken for 0 would miss by 0.24.
  const end = found.offset + seconds * (1 + found.drift);
  expect(Math.abs(end - (from + seconds * (1 + drift)))).toBeLessThan(0.03);
});

test('a recorder that ran only while it was quiet lies under a clip with a loud speech', () => {
  const day = HOUR.map((value, at) => (at < 300 * ENVELOPE_RATE ? value : 0.03 * value));
  const clip = heardFar(day, { from: 0, seconds: 400, noise: 0.02 });
  // Second 0 of this reference is the day's 300, so a clip from the day's beginning lies at -300.
  // Only its last 100 seconds overlap, at 3 % of the loudness.
  const late = createReference(day.subarray(300 * ENVELOPE_RATE));
  expect(alignRecorders(clip, [late]).offset).toBeCloseTo(-300, 1);
});

test('a clip is placed by what is heard in it, however long nobody spoke', () => {
  // In the clip, speech ends at 37 and returns from 177 to 197. Evenly spread windows of 45
  // seconds would begin near 0, 122 and 245, two of them in silence, so the livelier ones are
  // needed.
  const isHeard = (second: number) => second < 40 || (second > 180 && second < 200);
  const day = HOUR.map((value, at) => (isHeard(at / ENVELOPE_RATE) ? value : 0));
  const own = heardFar(day, { from: 0, seconds: 600, noise: 0.02, echo: 0, seed: 9 });
  const clip = heardFar(day, { from: 3, seconds: 290, noise: 0.02 });
  expect(alignRecorders(clip, [createReference(own)]).offset).toBeCloseTo(3, 1);
});

test('clips of another hour are not placed', () => {
  const reference = createReference(cut(0, 900));
  const other = speechLoudness(900, 8);
  const taken = Array.from({ length: 40 }, (_, index) => {
    const seconds = [8, 12, 20, 60][index % 4] as number;
    const clip = heardFar(other, { from: index * 20, seconds, seed: index });
    const profile = robustSyncProfile(clip, reference);
    // A trusted but ambiguous profile counts as not placed, the same rule by which recorder
    // matches are accepted.
    return profile.trusted && !profile.ambiguous;
  });
  expect(taken).not.toContain(true);
});

test('songs of one tempo are not taken for each other', () => {
  const party = createReference(songLoudness(1200, 41));
  const others = songLoudness(1200, 42);
  const taken = Array.from({ length: 20 }, (_, index) => {
    // Clips of 60 and 90 seconds give windows of 20 and 30 that share no sound, so all three must
    // find the place unless it stands out.
    const clip = heardFar(others, { from: 11.3 + index * 24, seconds: index % 2 ? 60 : 90 });
    const profile = robustSyncProfile(clip, party);
    return profile.trusted && !profile.ambiguous;
  });
  expect(taken).not.toContain(true);
});

test('music that repeats itself tells no place', () => {
  const bars = songLoudness(16, 42);
  const loop = Float64Array.from(
    { length: 10 * bars.length },
    (_, at) => bars[at % bars.length] ?? 0,
  );
  const near = { noise: 0.003, echo: 0 };
  const party = createReference(heardFar(loop, { ...near, from: 0, seconds: 150 }));
  // The loop repeats after 16 seconds: what is heard from 36 also begins at 4, 20, 52 and so on.
  // The clip from 78.3 runs over the seam between two rounds.
  for (const from of [36, 52, 78.3]) {
    const clip = heardFar(loop, { ...near, from, seconds: 12, seed: 61 });
    expect(() => alignRecorders(clip, [party])).toThrow('Audio sync could not be confirmed.');
  }
});

test('silence and what is too short tell no place', () => {
  const silence = new Float64Array(6000);
  // The small constant in normalize's divisor keeps pure zeros at zero instead of NaN.
  expect(robustSyncProfile(silence, createReference(silence)).trusted).toBe(false);
  expect(robustSyncProfile(cut(0, 1.9), recorder)).toEqual({
    trusted: false,
    reason: 'audio too short',
  });
  expect(() => alignRecorders(silence, [recorder])).toThrow('Audio sync could not be confirmed.');
});

test('files that a recorder split lie under a long clip one after the other', () => {
  const references = [cut(0, 1300), cut(1300, 2600), cut(2600, 3600)].map((part) =>
    createReference(part),
  );
  const clip = heardFar(HOUR, { from: 1000, seconds: 2400, drift: 0.0001 });
  const { coverage } = alignRecorders(clip, references);
  const places = coverage.toSorted((a, b) => a.start - b.start);
  expect(places.map(({ recorderIndex }) => recorderIndex)).toEqual([0, 1, 2]);
  const edges = places.flatMap(({ start, end }) => [start, end]);
  // Changes of file in the clip's own seconds: 300 / 1.0001 is 299.97 and 1600 / 1.0001 is
  // 1599.84. Without the drift the second would be 0.16 off, more than the 0.05 allowed.
  const changes = [1300, 2600].map((time) => (time - 1000) / 1.0001);
  const planned = [0, changes[0], changes[0], changes[1], changes[1], 2400] as number[];
  for (const [index, time] of planned.entries()) expect(edges[index]).toBeCloseTo(time, 1);
});

test('two recorders that tell the same are not guessed between', () => {
  const clip = heardFar(HOUR, { from: 100, seconds: 60 });
  // Both hear the same ten minutes and differ only in noise, so neither has a claim to the clip.
  const [near, nearer] = [{ noise: 0.01 }, { noise: 0.012, seed: 3 }].map((far) =>
    createReference(heardFar(HOUR, { from: 0, seconds: 600, ...far })),
  );
  expect(() => alignRecorders(clip, [near, nearer] as never)).toThrow(
    'Audio sync is ambiguous between recordings.',
  );
});

test('a camera is covered by each recorder while that ran, by none twice', () => {
  const camera = heardFar(HOUR, { from: 100, seconds: 300, drift: 0.0001, echo: 4 });
  const references = [cut(0, 190), cut(310, 600)].map((part) => createReference(part));
  const matches = chooseMatches(camera, references);
  // The camera is searched in ten pieces of 30 seconds. Two entries remain only if neighbouring
  // pieces of one recorder are joined into one take.
  expect(matches.map(({ index }) => index)).toEqual([0, 1]);
  const [first, second] = matches;
  // Exact, because matches are clipped to the camera's own beginning and end.
  expect([first?.start, second?.end]).toEqual([0, 300]);
  expect(first?.end).toBeCloseTo(90, 0);
  expect(second?.start).toBeCloseTo(210, 0);
  expect(Math.abs((first?.offset ?? 0) - 100)).toBeLessThan(0.02);
  expect(Math.abs((second?.offset ?? 0) + 210)).toBeLessThan(0.02);
});
