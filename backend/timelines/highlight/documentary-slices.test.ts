/*
 * Checks how a documentary's plan becomes picture slices and sound lanes, mostly through
 * documentarySlices and at the end through highlightTimeline with a film behind it. The plans are
 * plain data and no media is read; file lengths, recorder matches and speech windows come in as
 * options. Many expected places are given in frames at 25 a second, which hides rounding noise in
 * the seconds.
 */
import { expect, test } from 'vitest';
import type { BuiltDocumentary, RecorderSync } from '../../../common/films/documentary.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { gainAt } from '../../../tests/support/gain-at.ts';
import { documentarySlices } from './documentary-slices.ts';
import { highlightTimeline } from './highlight-timeline.ts';

const speech = (path: string, ...ranges: [start: number, end: number][]) => ({
  path,
  text: '',
  ranges: ranges.map(([start, end]) => ({ start, end })),
});

/**
 * The time counts from the start of the lane, not of the film.
 */
const gainOf = ({ gainEnvelope = [] }: AudioLane, time: number): number =>
  gainAt(
    gainEnvelope.map((point) => [point.time, point.gain]),
    time,
  );

// Lengths are rounded up to whole frames: 0.01 seconds take 1 frame and 1.01 take 26. With 50, 25
// and 25 for the rest that makes 127 frames, or 5.08 seconds.
test('speech and the shots between it fill whole frames; coverage hides only the picture', () => {
  const documentary: BuiltDocumentary = {
    duration: 5.08,
    plan: { clips: [speech('/a.mp4', [2, 3.01], [10, 12]), speech('/b.mp4', [0, 1])] },
    breaths: [
      { afterClip: -1, shots: [{ file: '/sea.mp4', start: 7, dur: 0.01 }] },
      { afterClip: 0, shots: [{ file: '/sky.mp4', start: 1, dur: 1, speed: 0.5 }] },
    ],
    overlays: [{ file: '/ring.mp4', start: 4, at: 0.6, dur: 1 }],
  };
  const { video, audio, total } = documentarySlices(documentary);
  expect(total).toBeCloseTo(5.08, 9);
  const pieces = video.map(({ file, tlStart, tlEnd, srcIn }) => [
    ...[file, Math.round(tlStart * 25), Math.round(tlEnd * 25)],
    Number(srcIn.toFixed(3)),
  ]);
  // The ring covers frames 15 to 40, across the cut between both ranges at 27. When the speaker is
  // seen again, 13 frames of the second range have passed: 10 + 13/25 = 10.52.
  expect(pieces).toEqual([
    ['/sea.mp4', 0, 1, 7],
    ['/a.mp4', 1, 15, 2],
    ['/ring.mp4', 15, 40, 4],
    ['/a.mp4', 40, 77, 10.52],
    ['/sky.mp4', 77, 102, 1],
    ['/b.mp4', 102, 127, 0],
  ]);
  // The sound is not split by the coverage: one lane for each range, from its own first second.
  expect(audio.map(({ srcIn, trackRole }) => [srcIn, trackRole])).toEqual([
    [2, 'dialogue'],
    [10, 'dialogue'],
    [0, 'dialogue'],
  ]);
});

test('speech to its clip’s end begins at its words, and has a picture to its last frame', () => {
  // What was heard told the clip three frames longer than it is.
  const documentary = { duration: 3.12, plan: { clips: [speech('/a.mp4', [2, 5.12])] } };
  // The range ends at 5.12 but the file at 5.01, so nearly three frames are lacking.
  const options = { lengths: new Map([['/a.mp4', 5.01]]) };
  const placeOf = ({ tlStart, tlEnd, srcIn }: AudioLane | VideoSlice) =>
    [tlStart, tlEnd, srcIn].map((time) => Math.round(time * 25));
  const { video, audio } = documentarySlices(documentary, options);
  // The missing three frames are filled by showing source frames 122 to 125 again, the last whole
  // ones in the file. The sound just stops at frame 75.
  expect(video.map(placeOf)).toEqual([
    [0, 75, 50],
    [75, 78, 122],
  ]);
  expect(audio.map(placeOf)).toEqual([[0, 75, 50]]);
});

test('a recorder is heard where it covers the speech, the camera faintly below it', () => {
  const clip = { ...speech('/a.mp4', [10, 14]), audioPath: '/a-synced.wav' };
  const documentary = { duration: 4, plan: { clips: [clip] } };
  // The match covers the camera's file from second 12, so the speech from 10 to 14 is split two
  // seconds in.
  const match = { start: 12, end: 60, offset: 100, drift: 0.001, recorder: '/zoom.wav' };
  const sync: RecorderSync = { originalPath: '/a.mp4', matches: [match] };
  const recorders = new Map([['/a-synced.wav', sync]]);
  const voiceLift = [
    { time: 0, gain: 2 },
    { time: 3, gain: 5 },
  ];
  const { audio } = documentarySlices(documentary, { recorders, voiceLift });
  // The lift climbs from 2 to 5 over three seconds, so it stands at 4 after two. It reaches 5 one
  // second into the later lanes and is held from there.
  const later = [
    { time: 0, gain: 4 },
    { time: 1, gain: 5 },
    { time: 2, gain: 5 },
  ];
  expect(audio).toMatchObject([
    { file: '/a.mp4', tlStart: 0, tlEnd: 2, srcIn: 10, gainEnvelope: [{ gain: 2 }, { gain: 4 }] },
    { file: '/a.mp4', tlStart: 2, tlEnd: 4, srcIn: 12, gainEnvelope: later },
    { file: '/zoom.wav', tlStart: 2, tlEnd: 4, speed: 1.001, trackRole: 'recorder' },
  ]);
  expect(audio[2]?.gainEnvelope).toEqual(later);
  // About 3% of full level, as 20 · log10(0.03) is -30.46.
  expect(audio[1]?.gainDb).toBeCloseTo(-30.46, 2);
  // Recorder time is camera time stretched by the drift plus the offset: 12 · 1.001 + 100 =
  // 112.012.
  expect(audio[2]?.srcIn).toBeCloseTo(112.012, 6);

  // With no sync for the clip's audio path the export stops; it does not quietly fall back to the
  // camera.
  expect(() => documentarySlices(documentary)).toThrow(
    'Reconnect the original recorder and its saved sync before exporting.',
  );
  // 12 · 1.001 - 20 lies before the recorder file begins.
  const early = new Map([['/a-synced.wav', { ...sync, matches: [{ ...match, offset: -20 }] }]]);
  expect(() => documentarySlices(documentary, { recorders: early })).toThrow(
    'Invalid recorder sync',
  );
});

// In turn: a range that ends before it starts, a saved length of 9 for cuts of 2 seconds, and
// coverage that runs to second 3 of 2.
test.each([
  ['Invalid dialogue range', { duration: 1, plan: { clips: [speech('/a.mp4', [3, 2])] } }],
  [
    'Saved documentary timing does not match its source cuts.',
    { duration: 9, plan: { clips: [speech('/a.mp4', [0, 2])] } },
  ],
  [
    'Invalid documentary coverage',
    {
      duration: 2,
      plan: { clips: [speech('/a.mp4', [0, 2])] },
      overlays: [{ file: '/b.mp4', start: 0, at: 1, dur: 2 }],
    },
  ],
])('%s', (message, documentary) => {
  expect(() => documentarySlices(documentary)).toThrow(message);
});

test('the documentary’s music plays round, makes way for speech, and goes as the song comes', () => {
  const documentary = {
    duration: 40,
    plan: { clips: [speech('/a.mp4', [0, 40])], music: '/calm.mp3' },
  };
  const film = {
    clips: [{ file: '/c.mp4', inSec: 1, duration: 20 }],
    songs: [{ path: '/song.mp3', inSec: 0, outSec: 20 }],
    documentary,
  };
  // The music gives way in these windows only, although the plan has the clip speaking for all 40
  // seconds. That is why its level at second 2 is still full.
  const speechWindows = [{ start: 10, end: 20 }];
  // The film finds one second too loud.
  const musicLift = [2.5, 3, 3.5].map((time) => ({ time, gain: time === 3 ? 0.5 : 1 }));
  const options = { musicDuration: 30, musicLift, speechWindows };
  const { video, audio, total, documentaryEnd } = highlightTimeline(film, options);
  expect([documentaryEnd, total]).toEqual([40, 60]);
  expect(video.at(-1)).toMatchObject({ file: '/c.mp4', tlStart: 40, tlEnd: 60, srcIn: 1 });

  const [song, first, second, ...others] = audio.filter(({ trackRole }) => trackRole === 'music');
  if (!song || !first || !second) throw new Error('Too few lanes');
  expect(others).toEqual([]);
  // A copy of 30 seconds crosses into the next for 1.5, so the second starts at 28.5. It runs to
  // 43, three seconds into the film, where the song is rising.
  expect([first.tlStart, first.tlEnd, second.tlStart, second.tlEnd]).toEqual([0, 30, 28.5, 43]);
  expect(gainOf(first, 0)).toBe(0);
  expect(gainOf(first, 2)).toBeCloseTo(1, 6);
  expect(gainOf(first, 3)).toBeCloseTo(0.5, 6);
  expect(gainOf(first, 15)).toBeCloseTo(0.12, 6);
  // Both copies together stay as loud as one.
  const crossing = [gainOf(first, 29.2), gainOf(second, 0.7)];
  expect(crossing.reduce((sum, gain) => sum + gain ** 2, 0)).toBeCloseTo(1, 2);
  // 13 seconds into the second copy is 41.5, halfway through the three-second fall.
  expect(gainOf(second, 13)).toBeCloseTo(0.5, 1);
  expect(gainOf(second, 14.5)).toBeCloseTo(0, 6);
  expect([0, 1.5, 3, 10].map((time) => gainOf(song, time))).toEqual([
    0,
    expect.closeTo(Math.SQRT1_2, 2),
    expect.closeTo(1, 6),
    1,
  ]);
  // Each picture cut also has a muted lane with its camera's own sound.
  const camera = audio.filter(({ muted }) => muted);
  expect(camera.map(({ file, srcIn }) => [file, srcIn])).toEqual([
    ['/a.mp4', 0],
    ['/c.mp4', 1],
  ]);
});
