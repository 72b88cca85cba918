/*
 * Checks buildXmeml from the outside, at 25 frames a second. Most cases go through placesOf, which
 * builds the document, asserts that its structure has no faults, reads it back and turns each cut
 * into a short string of track, film frames and source frames. Some tests also parse the XML
 * itself, for labels, file descriptions and tracks that are switched off.
 */
import { expect, test } from 'vitest';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { readXmeml } from '../../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../../tests/support/xmeml-structure.ts';
import { elementsOf, parseXml, textAt } from '../../../tests/support/xml.ts';
import { buildXmeml } from './clips.ts';

const FPS = 25;
/**
 * Its 50 frames a second differ from the film's 25, so a mix-up of source frames and film frames
 * would show in the numbers.
 */
const media: ExportMedia = {
  ...{ fps: 50, timebase: 50, ntsc: false, duration: 60, width: 3840, height: 2160 },
  ...{ hasVideo: true, hasAudio: true, channels: 4, sampleRate: 96_000 },
};
/**
 * Two seconds are 50 frames of the film. There is no exportMedia by default, so such a clip stands
 * for a file that nobody has read.
 */
const clip = (file: string, more: Partial<EditorClip> = {}): EditorClip => ({
  ...{ file: `/card/${file}`, duration: 2 },
  ...more,
});

/** Each cut as "track start-end in-out", in frames of the film. */
const placesOf = (clips: EditorClip[], songs?: EditorSongLane[]) => {
  const text = buildXmeml(clips, FPS, songs);
  expect(xmemlFaults(text)).toEqual([]);
  const { cuts, length } = readXmeml(text);
  // The reader gives seconds; rounding takes away what the division by the rate left behind.
  const frames = (seconds: number) => Math.round(seconds * FPS);
  const places = (kind: string) =>
    cuts
      .filter((cut) => cut.kind === kind)
      .map(({ track, start, end, sourceIn, sourceOut }) =>
        [track, [start, end], [sourceIn, sourceOut]]
          .map((part) => (typeof part === 'number' ? part : part.map(frames).join('-')))
          .join(' '),
      );
  return { pictures: places('video'), sounds: places('audio'), length: frames(length), cuts, text };
};

test('cuts lie end to end, whatever their rows say of their place', () => {
  // The last clip has no duration, so its length comes from 7 - 4 = 3 seconds, or 75 frames.
  const clips = [
    clip('a.mp4', { start_in_file: 1 }),
    clip('b.mp4', { duration: 1.5 }),
    clip('a.mp4', { duration: undefined, inSec: 4, outSec: 7 }),
  ].map((row) => ({ ...row, start_in_video: 0 }));
  const { pictures, sounds, length, text } = placesOf(clips);
  // 1.5 seconds are 37.5 frames, rounded to 38, so the second cut ends at 88 and the third begins
  // there.
  expect(pictures).toEqual(['1 0-50 25-75', '1 50-88 0-38', '1 88-163 100-175']);
  expect(sounds).toEqual(pictures);
  expect(length).toBe(163);
  // Two clips of one file are one medium in the editor.
  expect(elementsOf(parseXml(text), 'pathurl')).toHaveLength(2);
});

test('live sound lies above the cameras’ sound, songs below it', () => {
  const { sounds, length } = placesOf(
    [clip('a.mp4', { includeSourceAudio: false }), clip('b.mp4'), clip('c.mp4')],
    [
      { path: '/song.mp3', inSec: 12, outSec: 20 },
      { path: '/card/b.mp4', kind: 'live', inSec: 3, outSec: 5, tlStartSec: 1 },
      { path: '' },
    ],
  );
  // The live piece takes track 1 and pushes the cameras' sound to track 2, where the first clip is
  // missing. The lane with an empty path gets no track. The song's 8 seconds are 200 frames, which
  // outlast the 150 of the cuts and so set the film's length.
  expect(sounds).toEqual(['1 25-75 75-125', '2 50-100 0-50', '2 100-150 0-50', '3 0-200 300-500']);
  expect(length).toBe(200);
});

test('a song without an end plays on under the whole film', () => {
  // An end of 0 does not lie after the start at 12, so it counts as no end.
  const song = { path: '/song.mp3', inSec: 12, outSec: 0 };
  expect(placesOf([clip('a.mp4', { duration: 40 })], [song]).sounds[1]).toBe('2 0-1000 300-1300');
  // With no film to measure by, 180 seconds are used: 4500 frames. The song is still on track 2,
  // because the cameras' sound track is written even when empty.
  expect(placesOf([], [song]).sounds).toEqual(['2 0-4500 300-4800']);
});

test.each([
  [
    { fadeInSec: 2 },
    [
      [10, 0],
      [12, 1],
    ],
  ],
  [
    { fadeOutSec: 1 },
    [
      [17, 1],
      [18, 0],
    ],
  ],
  [
    { fadeInSec: 50 },
    [
      [10, 0],
      [18, 1],
    ],
  ],
  [
    { fadeInSec: 8, fadeOutSec: 8 },
    [
      [10, 0],
      [14, 1],
      [14, 1],
      [18, 0],
    ],
  ],
])('a song that plays from its middle fades where it is heard: %j', (fades, levels) => {
  const song = { path: '/song.mp3', inSec: 60, outSec: 68, tlStartSec: 10, ...fades };
  // The levels are read back in film seconds: second 60 of the song is heard at second 10. A fade
  // of 50 seconds is cut to the song's 8, and two fades of 8 get 4 each.
  const { cuts } = placesOf([], [song]);
  expect(cuts[0]?.levels).toEqual(levels);
});

test('no cut passes the last frame of its source', () => {
  const exportMedia = { ...media, duration: 5 };
  // The start falls at frame 74.5 and the length is 51 frames. Rounding the start up to 75 would
  // end at 126, one past the source's 125, so 74 is expected.
  const ending = { ...clip('a.mp4', { inSec: 2.98, duration: 2.02 }), exportMedia };
  // Only one second of the source is left here. The cut shrinks to 26 frames, yet the next one
  // still starts at 101, so a gap remains.
  const tooLong = { ...clip('a.mp4', { inSec: 4, duration: 2 }), exportMedia };
  expect(placesOf([ending, tooLong, clip('b.mp4')]).pictures).toEqual([
    ...['1 0-51 74-125', '1 51-77 99-125', '1 101-151 0-50'],
  ]);
});

test('marks, turns, speeds and silence are written where the film has them', () => {
  const clips = [
    {
      ...clip('a.mp4', { rotation: 270, flagged: true, speed: 0.5, start_in_file: 3 }),
      exportMedia: media,
    },
    clip('b.mp4', { rotation: 45 }),
  ].map((cut) => ({ ...cut, sourceAudioMuted: true }));
  const { cuts, text } = placesOf(clips);
  // An angle of 45 degrees is no quarter turn and reads back as 0. The mute belongs to the sound
  // alone, so the pictures stay on.
  expect(
    cuts.map(({ kind, rotation, speed, sourceIn, isMuted }) => [
      kind,
      rotation,
      speed,
      sourceIn,
      isMuted,
    ]),
  ).toEqual([
    ['video', 270, 0.5, 3, false],
    ['video', 0, 1, 0, false],
    ['audio', 0, 0.5, 3, true],
    ['audio', 0, 1, 0, true],
  ]);
  const document = parseXml(text);
  expect(elementsOf(document, 'label2').map(({ text }) => text)).toEqual(['Rose']);
  // The first file element holds the full description. Its duration counts in the source's own
  // frames: 60 seconds at 50 are 3000.
  const [file] = elementsOf(document, 'file');
  expect(
    file &&
      ['rate', 'duration'].map((name) => textAt(file, name, 'timebase') ?? textAt(file, name)),
  ).toEqual(['50', '3000']);
  expect(file && textAt(file, 'media', 'audio', 'channelcount')).toBe('4');
  const mute = (text: string) =>
    elementsOf(parseXml(text), 'track').map((track) => textAt(track, 'enabled'));
  // The picture track comes first. The sound track is switched off as a whole because each of its
  // clips is muted, whereas an empty film leaves it on.
  expect(mute(text)).toEqual([undefined, 'FALSE']);
  expect(mute(buildXmeml([], FPS))).toEqual([undefined, undefined]);
  expect(() => buildXmeml([{ ...clip('a.mp4', { speed: 0 }), exportMedia: media }], FPS)).toThrow(
    'Invalid clip speed.',
  );
});

test('names that XML cannot hold do not spoil the timeline', () => {
  const file = '/card/Tom & "Dana" <3 \u0001 \ud800 #1 חתונה.mp4';
  const { cuts } = placesOf([clip('a.mp4', { file })]);
  // The control character survives the round trip; only the lone surrogate, which has no valid
  // encoding, becomes the replacement character.
  expect(cuts[0]?.file).toBe(file.replace('\ud800', '\ufffd'));
});
