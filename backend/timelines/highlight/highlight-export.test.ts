/*
 * Exports a film of four cuts, a song and a live sound as XMEML, then reads the text back and
 * checks where pictures, sounds, tracks and fades have landed. The setup runs the export once, and
 * the first three tests only look at its shared result. The last two build small timelines
 * straight from slices with media facts written by hand, which lets them reach channel layouts and
 * rounding cases without making files.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { gainAt } from '../../../tests/support/gain-at.ts';
import { makeMedia } from '../../../tests/support/media.ts';
import { type ReadCut, readXmeml } from '../../../tests/support/read-timeline.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { xmemlFaults } from '../../../tests/support/xmeml-structure.ts';
import { elementAt, elementsOf, parseXml, textAt } from '../../../tests/support/xml.ts';
import { buildXmemlFromSlices } from '../xmeml/slices.ts';
import { prepareHighlightExport } from './highlight-export.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-slices-'));
afterAll(() => removeFolder(folder));

/**
 * Twelve seconds are enough for the latest cut, which ends at second 10 of its source. The rate is
 * text so that fractions such as 24000/1001 reach ffmpeg exactly.
 */
const camera = (name: string, rate: string, channels: number) =>
  makeMedia(
    ...([folder, name] as const),
    ...['-f', 'lavfi', '-i', `testsrc2=size=64x36:rate=${rate}:duration=12`],
    ...['-f', 'lavfi', '-i', 'sine=440:duration=12', '-c:a', 'pcm_s16le', '-ac', String(channels)],
  );

let files: { stereo: string; mono: string; four: string };
let xml: string;
let pictures: ReadCut[];
let sounds: ReadCut[];

beforeAll(async () => {
  const [stereo, mono, four] = await Promise.all([
    camera('Müller & Söhne #1.mov', '50', 2),
    camera('חתונה 100%.mov', '24000/1001', 1),
    camera('C0003.mov', '30000/1001', 4),
  ]);
  files = { stereo, mono, four };
  const song = await makeMedia(folder, 'song.wav', '-f', 'lavfi', '-i', 'sine=330:duration=9');
  // The cuts add up to 2 + 1.52 + 1.2 + 3 = 7.72, the video_end below. The blackout from 5.72 to
  // 6.52 falls inside the last cut and splits it in two.
  const film = {
    clips: [
      { file: stereo, inSec: 1.32, duration: 2, rotation: 0 },
      { file: mono, inSec: 4.52, duration: 1.52, speed: 0.5, rotation: 270 },
      { file: four, inSec: 2, duration: 1.2, speed: 2, rotation: 90 },
      { file: stereo, inSec: 7, duration: 3, rotation: 180 },
    ],
    songs: [
      { path: song, inSec: 0, outSec: 8, fadeInSec: 1, fadeOutSec: 2, gainDb: -6 },
      { path: mono, inSec: 3, outSec: 5, tlStartSec: 2, kind: 'live' as const },
    ],
    songEnding: {
      ...{ schema: 1, fps: 25, video_end: 7.72, audio_end: 8, output_end: 8.5 },
      join_blackouts: [{ start: 5.72, end: 6.52 }],
    },
  };
  const { video, audio } = await prepareHighlightExport(film, join(folder, 'kept'));
  xml = buildXmemlFromSlices({ videoSlices: video, audioLanes: audio, name: 'A & B' });
  const { cuts } = readXmeml(xml);
  pictures = cuts.filter(({ kind }) => kind === 'video');
  sounds = cuts.filter(({ kind }) => kind === 'audio');
});

/**
 * Source times at 23.976 or 29.97 fps are no round decimals, so they are compared to the
 * millisecond.
 */
const place = ({ start, end, sourceIn, speed, file }: ReadCut) => [
  ...[start, end, Number(sourceIn.toFixed(3))],
  speed,
  file,
];

test('an editor has each cut as the film has it, and black where the song pauses', () => {
  const { stereo, mono, four } = files;
  // A blackout of 0.8 seconds is 20 frames at 25 fps, which is the number in the name. The last
  // cut goes on behind it: 1.8 seconds after its start at 4.72 it is at 7 + 1.8 = 8.8 in its
  // source.
  const black = join(folder, 'kept/black/join-black-20.mp4');
  expect(xmemlFaults(xml)).toEqual([]);
  expect(pictures.map((cut) => [...place(cut), cut.rotation])).toEqual([
    [0, 2, 1.32, 1, stereo, 0],
    [2, 3.52, 4.52, 0.5, mono, 270],
    [3.52, 4.72, 2, 2, four, 90],
    [4.72, 5.72, 7, 1, stereo, 180],
    [5.72, 6.52, 0, 1, black, 0],
    [6.52, 7.72, 8.8, 1, stereo, 180],
  ]);
});

test('each camera’s own sound lies silent below its cut, channel by channel, and moves with it', () => {
  // One entry for each of the six pictures; the black one has no sound.
  const channels = [2, 1, 4, 2, 0, 2];
  for (const [index, picture] of pictures.entries()) {
    // Start alone would not do: the live sound also begins at 2, with the second picture and from
    // the same file. Only the muting tells them apart.
    const own = sounds.filter(({ isMuted, start }) => isMuted && start === picture.start);
    expect(own.map(place)).toEqual(Array(channels[index]).fill(place(picture)));
  }
  const links = elementsOf(parseXml(xml), 'clipitem').map(
    (clip) => elementsOf(clip, 'link').length,
  );
  // A picture is linked to itself and to each of its channels, so two channels give 3 links and
  // four give 5. The black has no sound to be tied to and carries none.
  expect(links.slice(0, 6)).toEqual([3, 2, 5, 3, 0, 3]);
});

test('a song has its level and its fades; live sound has a track of its own over it', () => {
  const tracks = elementAt(parseXml(xml), 'sequence', 'media', 'audio')?.children ?? [];
  // The widest camera has four channels, hence four source tracks, which narrower cameras share.
  expect(tracks.flatMap((track) => textAt(track, 'name') ?? [])).toEqual([
    ...['live', 'source', 'source', 'source', 'source', 'music'],
  ]);
  const [live] = sounds;
  expect(live).toMatchObject({ file: files.mono, start: 2, end: 4, sourceIn: 3, isMuted: false });
  const levels = sounds.at(-1)?.levels ?? [];
  // Dividing by the gain of -6 dB, about 0.501, leaves only the fades. The song rises during its
  // first second and falls during its last two, so at 7 half is left and at 7.5 a quarter.
  const shares = [0, 0.5, 1, 4, 6, 7, 7.5, 8].map((time) => gainAt(levels, time) / 10 ** (-6 / 20));
  expect(shares.map((share) => Number(share.toFixed(3)))).toEqual([0, 0.5, 1, 1, 1, 0.5, 0.25, 0]);
});

// Stereo is written as two halves of one sound, while other counts become plain tracks whose
// outputs alternate between 1 and 2.
test.each([
  [1, ['plain 1']],
  [2, ['half 0 of 2 1', 'half 1 of 2 2']],
  [4, ['plain 1', 'plain 2', 'plain 1', 'plain 2']],
])('sound of %i channels has as many tracks', (channels, tracks) => {
  const facts = { fps: 25, timebase: 25, ntsc: false, duration: 9, width: 0, height: 0 };
  const exportMedia = { ...facts, hasVideo: false, hasAudio: true, channels, sampleRate: 48_000 };
  const lane = { file: '/a.wav', tlStart: 0, tlEnd: 4, srcIn: 0, exportMedia };
  const written = buildXmemlFromSlices({ videoSlices: [], audioLanes: [lane] });
  const audio = elementAt(parseXml(written), 'sequence', 'media', 'audio');
  const shapes = elementsOf(audio ?? parseXml(''), 'track').map((track) => {
    const { currentExplodedTrackIndex: half, totalExplodedTrackCount: of } = track.attributes;
    const output = textAt(track, 'outputchannelindex');
    return half === undefined ? `plain ${output}` : `half ${half} of ${of} ${output}`;
  });
  expect(shapes).toEqual(tracks);
});

test('a piece that rounding carries over its source’s end begins a frame earlier', () => {
  const facts = { fps: 25, timebase: 25, ntsc: false, duration: 5, width: 0, height: 0 };
  const exportMedia = { ...facts, hasVideo: true, hasAudio: true, channels: 2, sampleRate: 48_000 };
  // At 25 fps the length of 2.02 is 50.5 frames and becomes 51, and the start of 2.98 is 74.5 and
  // becomes 75. Together they reach frame 126 of a source with 125, so the piece begins at 74,
  // which is 2.96.
  const ending = { file: '/a.mp4', tlStart: 0, tlEnd: 2.02, srcIn: 2.98, exportMedia };
  // Asks for 3 seconds where 2 are left. It too begins a frame earlier, and is then cut to the 51
  // frames that remain: 3 + 2.04 = 5.04.
  const tooLong = { file: '/a.mp4', tlStart: 3, tlEnd: 6, srcIn: 3, exportMedia };
  const text = buildXmemlFromSlices({ videoSlices: [ending, tooLong] });
  expect(xmemlFaults(text)).toEqual([]);
  const places = readXmeml(text).cuts.map(({ start, end, sourceIn }) => [start, end, sourceIn]);
  expect(places).toEqual([
    [0, 2.04, 2.96],
    [3, 5.04, 2.96],
  ]);
});
