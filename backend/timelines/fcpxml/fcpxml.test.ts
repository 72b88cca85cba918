/*
 * Builds FCPXML from made-up cuts and sound lanes, then checks the text in two ways: a structural
 * check must find no faults, and a reader turns it back into cuts in seconds to compare with what
 * went in. Where exact notation matters, the parsed elements are inspected directly. Both the
 * plain list of cuts and the full film with layers, songs and markers are covered. Expected
 * positions allow for rounding to frames, since the film's clock and the sources' clocks rarely
 * coincide.
 */
import { expect, test } from 'vitest';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { fcpxmlFaults } from '../../../tests/support/fcpxml-structure.ts';
import { type ReadCut, readFcpxml } from '../../../tests/support/read-timeline.ts';
import { elementAt, elementsOf, parseXml } from '../../../tests/support/xml.ts';
import { frameRate } from '../sources/source-media.ts';
import { buildFcpxml } from './clips.ts';
import { buildFcpxmlPro } from './slices.ts';
import { fcpRational, fcpTime } from './times.ts';

/**
 * Stands for a readable source of 60 seconds with picture and stereo sound. Overrides are spread
 * last, so a test states just what differs.
 */
const mediaOf = (fps: number, more: Partial<ExportMedia> = {}): ExportMedia => ({
  ...frameRate(fps),
  ...{ duration: 60, width: 1920, height: 1080, hasVideo: true, hasAudio: true },
  ...{ channels: 2, sampleRate: 48_000 },
  ...more,
});

/**
 * The end follows from start and length, so `slice(1.52, 2.48)` ends at 4. Overrides come last and
 * could replace even that.
 */
const slice = (tlStart: number, length: number, more: Partial<VideoSlice> = {}): VideoSlice => ({
  file: '/card/a.mp4',
  srcIn: 0,
  tlStart,
  tlEnd: tlStart + length,
  exportMedia: mediaOf(25),
  ...more,
});

// Times are whole frames written as fractions: 3.5 seconds at 25 is 87.5 frames, rounded to 88,
// hence 8800/2500. At 29.97 a frame lasts 1001/30000, so 30 frames give 30030/30000.
test.each([
  [3.5, 25, '8800/2500s'],
  [1, 29.97, '30030/30000s'],
  [0, 25, '0/2500s'],
  [1, 47.952, '48048/48000s'],
])('%d seconds at %d frames a second', (seconds, fps, time) => {
  expect(fcpTime(seconds, fcpRational(fps))).toBe(time);
});

const RATES = [23.976, 24, 25, 29.97, 47.952, 50, 59.94, 120];
/**
 * The first entry leaves the timecode out; the others shift the source's clock by a small, a large
 * and a very large count of frames.
 */
const STARTS = [undefined, 1, 107_892, 5_000_003];

test('300 cuts of any rate, length, speed and timecode leave no hole and no frame beyond their media', async () => {
  let end = 0;
  // Speeds, lengths and durations are computed from the index, so a failing cut can be reproduced
  // by its number.
  const videoSlices = Array.from({ length: 300 }, (_, index): VideoSlice => {
    const fps = RATES[index % RATES.length] ?? 25;
    // The start changes after eight cuts while the rate changes with each one, so 32 cuts bring
    // every rate together with every start.
    const frame = STARTS[(index >> 3) % STARTS.length];
    // Lengths run from 0.3 to about 1.59 seconds and mostly fall between frames. Even at double
    // speed a cut needs less than 3.2 seconds of a source of at least 5.
    const length = 0.3 + ((index * 37) % 100) / 77;
    const speed = [1, 0.5, 0.7, 1, 2][index % 5] ?? 1;
    const duration = 5 + (index % 7) / 9;
    // Taking the old end as the start before adding the length makes neighbouring cuts share
    // exactly the same time, so a hole in the result could come only from rounding.
    const tlStart = end;
    end += length;
    return {
      ...{ file: `/card/${index}.mp4`, tlStart, tlEnd: end, speed, sourceAudioMuted: true },
      // Every third plays to the very end of its source.
      srcIn: index % 3 ? (index % 11) / 13 : duration - length * speed,
      exportMedia: mediaOf(fps, {
        duration,
        ...(frame && { startTimecode: { frame, isDropFrame: fps === 29.97 } }),
      }),
    };
  });
  // The song outlasts the pictures by a third of a second, so the film must also continue
  // correctly after its last cut.
  const audioLanes = [{ file: '/song.mp3', tlStart: 0, tlEnd: end + 0.333, srcIn: 1.23 }];
  const text = await buildFcpxmlPro({ videoSlices, audioLanes });
  expect(fcpxmlFaults(text)).toEqual([]);
  const { cuts } = readFcpxml(text);
  const pictures = cuts.filter(({ kind }) => kind === 'video');
  expect(pictures).toHaveLength(300);
  // The cameras' own sound goes with them.
  const played = ({ file, sourceIn, speed, start, end }: ReadCut) =>
    [file, ...[sourceIn, speed, start, end].map((value) => value.toFixed(6))].join(' ');
  // The cameras' sound is written switched off, which tells it apart from the song. File, source
  // start, speed and place must match the picture's to six decimals, or picture and sound would
  // drift apart once it is switched on.
  expect(cuts.filter(({ isMuted }) => isMuted).map(played)).toEqual(pictures.map(played));
  for (const [index, { srcIn, speed = 1, tlStart, exportMedia }] of videoSlices.entries()) {
    const read = pictures[index];
    expect(read?.speed).toBeCloseTo(speed, 1);
    // Half a frame at 25 frames a second is 0.02 seconds; the rest absorbs floating-point error.
    expect(Math.abs((read?.start ?? 0) - tlStart)).toBeLessThanOrEqual(0.0201);
    // Half a frame of the film at its place, and at its source's; and one more at the source's end.
    const frame = 1 / (exportMedia?.fps ?? 25);
    // Cut 3 plays at 29.97 and normal speed to its source's end, so it may be off by about 0.017 +
    // 0.04 + 0.04 = 0.097 seconds. Faster cuts get more, because a frame of the film then covers
    // more of the source.
    const tolerance = (frame / 2 + 0.04) * Math.max(1, speed) + (index % 3 ? 0.001 : 0.04 * speed);
    expect(Math.abs((read?.sourceIn ?? 0) - srcIn), `cut ${index}`).toBeLessThan(tolerance);
  }
});

// Sounds hang on the first clip and are offset on its clock, which here starts far from zero and
// runs at another rate and at half speed. An error in that conversion would move the sounds away
// from their film times.
test('songs and live sound lie where the film has them, whatever the first clip’s clock', async () => {
  const first = { frame: 863_999, isDropFrame: false };
  const videoSlices = [
    slice(0, 1.52, {
      ...{ srcIn: 12, exportMedia: mediaOf(23.976, { startTimecode: first }) },
      ...{ speed: 0.5, sourceAudioMuted: true },
    }),
    slice(1.52, 2.48, { file: '/card/b.mp4', srcIn: 3, sourceAudioMuted: true }),
  ];
  const song: AudioLane = {
    ...{ file: '/song.mp3', tlStart: 0, tlEnd: 14, srcIn: 2 },
    exportMedia: mediaOf(25, { hasVideo: false }),
    gainEnvelope: [
      { time: 0, gain: 0 },
      { time: 2, gain: 1 },
    ],
  };
  const live: AudioLane = {
    ...{ file: '/card/b.mp4', kind: 'live', tlStart: 1.2, tlEnd: 3.2, srcIn: 4, gainDb: -6 },
  };
  const text = await buildFcpxmlPro({ videoSlices, audioLanes: [song, live] });
  expect(fcpxmlFaults(text)).toEqual([]);
  const { cuts, length } = readFcpxml(text);
  expect(length).toBe(14);
  // Sorting by track and start makes the comparison independent of document order. Times are
  // rounded to twentieths of a second, so the frame-aligned 1.52 reads as 1.5.
  const sounds = cuts
    .filter(({ kind }) => kind === 'audio')
    .sort((a, b) => a.track - b.track || a.start - b.start)
    .map(({ file, start, end, sourceIn, speed, track, isMuted }) => [
      ...[file, track, isMuted, Number(speed.toFixed(5))],
      ...[start, end, sourceIn].map((time) => Math.round(time * 20) / 20),
    ]);
  expect(sounds).toEqual([
    ['/card/b.mp4', 1, false, 1, 1.2, 3.2, 4],
    ['/card/a.mp4', 2, true, 0.5, 0, 1.5, 12],
    ['/card/b.mp4', 2, true, 1, 1.5, 4, 3],
    ['/song.mp3', 3, false, 1, 0, 14, 2],
  ]);
  // The envelope rises in a straight line from 0 to 1 over two seconds, so any point written
  // between must have half its time as gain.
  const levels = cuts.find(({ file }) => file === '/song.mp3')?.levels ?? [];
  expect([levels[0], levels.at(-1)]).toEqual([
    [0, expect.closeTo(0, 4)],
    [2, 1],
  ]);
  for (const [time, gain] of levels) expect(gain).toBeCloseTo(time / 2, 4);
  // Final Cut Pro goes from point to point in decibels: without this one it would be silent there.
  expect(levels).toContainEqual([1, expect.closeTo(0.5, 4)]);
  // The first asset belongs to the stamped clip: 863999 frames of 1001/24000 seconds give
  // 864862999/24000.
  const [stamped] = elementsOf(parseXml(text), 'asset');
  expect(stamped?.attributes.start).toBe('864862999/24000s');
  // Pictures end at 4 seconds and the song at 14, so one gap of 10 seconds has to carry the rest.
  const tail = elementsOf(parseXml(text), 'gap').map(({ attributes }) => attributes);
  expect(tail).toMatchObject([
    { name: 'Music tail', offset: '10000/2500s', duration: '25000/2500s' },
  ]);
});

// A track number on the slices makes the film layered: the pictures overlap from second 3 to 4 and
// must both survive. Sound tracks follow the audio groups, so the two lanes of group 0 share track
// 1.
test('a whole film stands on layers, with its sound beside them', async () => {
  const videoSlices = [
    slice(0, 4, { videoTrack: 0, speed: 2, srcIn: 4 }),
    slice(3, 2, { videoTrack: 1, file: '/card/b.mp4' }),
  ];
  const lane = { srcIn: 0, exportMedia: mediaOf(25) };
  const audioLanes: AudioLane[] = [
    { ...lane, file: '/card/a.mp4', tlStart: 0, tlEnd: 4, audioGroup: 0 },
    { ...lane, file: '/card/c.mp4', tlStart: 3, tlEnd: 5, audioGroup: 1 },
    { ...lane, file: '/card/a.mp4', tlStart: 4, tlEnd: 5, audioGroup: 0 },
  ];
  const text = await buildFcpxmlPro({ videoSlices, audioLanes });
  expect(fcpxmlFaults(text)).toEqual([]);
  const placed = readFcpxml(text).cuts.map(({ kind, track, start, end, speed }) =>
    [kind, track, start, end, speed].join(' '),
  );
  // Sorted as text, so the order of elements in the document does not matter.
  expect(placed.sort()).toEqual([
    'audio 1 0 4 1',
    'audio 1 4 5 1',
    'audio 2 3 5 1',
    'video 1 0 4 2',
    'video 2 3 5 1',
  ]);
});

// The third slice begins at 50.5 frames while the second ends at frame 50; the seam has to be
// closed, so no gap may appear.
test('marks, turns and the sources’ own formats are written', async () => {
  const big = mediaOf(29.97, { width: 3840, height: 2160, channels: 4 });
  const videoSlices = [
    slice(0, 1, { rotation: 270, exportMedia: big, reviewed: true, srcIn: 1 }),
    slice(1, 1, { file: '/card/b.mp4', rotation: 45 }),
    // Cut on a clock of 50 frames a second: half a frame of the film lies between.
    slice(2.02, 1, { file: '/card/c.mp4' }),
  ];
  const audioLanes = [{ file: '/card/c.mp4', srcIn: 0, tlStart: 0, tlEnd: 3 }];
  const text = await buildFcpxmlPro({ videoSlices, audioLanes, reviewNote: 'Look & see' });
  expect(fcpxmlFaults(text)).toEqual([]);
  const document = parseXml(text);
  const attributesOf = (name: string) =>
    elementsOf(document, name).map(({ attributes }) => attributes);
  expect(attributesOf('gap')).toEqual([]);
  // A turn of 270 degrees becomes 90 in the other direction, and 1080/1920 = 0.5625 shrinks the
  // upright picture to fit. The second picture keeps its size, so its scale is left out.
  expect(attributesOf('adjust-transform')).toEqual([
    // On its side the picture is higher than the frame.
    { rotation: '90', scale: '0.5625 0.5625' },
    { rotation: '-45' },
  ]);
  // The marker stands at the clip's own source time, 30 frames of 29.97 for second 1, and lasts
  // one frame. The ampersand must survive escaping and parsing.
  expect(attributesOf('marker')).toMatchObject([
    { value: 'Look & see', start: '30030/30000s', duration: '1001/30000s' },
  ]);
  // A mark of the medium's own would be the same for another film's.
  expect(attributesOf('asset').map(({ audioChannels, uid }) => [audioChannels, uid])).toEqual([
    ['4', undefined],
    ['2', undefined],
    ['2', undefined],
  ]);
  // Three sources need just two formats besides the sequence's, since the second and third share
  // size and rate.
  expect(attributesOf('format').map(({ name }) => name)).toEqual([
    'FFVideoFormat1080p25',
    'FFVideoFormat_3840x2160_29_97',
    'FFVideoFormat_1920x1080_25',
  ]);
});

// From second 59 of a 60-second source, 3 seconds cannot be had. The list then ends after 51
// frames, 2.04 seconds, instead of the 4 seconds asked for.
test('a list of cuts ends with its last one, which may be shorter than was asked for', () => {
  const short = { file: '/card/a.mp4', inSec: 59, duration: 3, exportMedia: mediaOf(25) };
  const text = buildFcpxml([{ file: '/card/b.mp4', duration: 1 }, short], 25);
  expect(fcpxmlFaults(text)).toEqual([]);
  expect(readFcpxml(text).length).toBe(2.04);
});

test('a list of cuts is written end to end, each source on the clock that it was stamped with', () => {
  const stamped = mediaOf(29.97, { startTimecode: { frame: 107_892, isDropFrame: true } });
  const text = buildFcpxml(
    [
      { file: '/card/a.mp4', start_in_file: 1, duration: 1.5 },
      { file: '/card/b & c.mov', inSec: 2, outSec: 3.5, exportMedia: stamped },
      { file: '/card/a.mp4', duration: 2, speed: 0.5 },
    ],
    25,
  );
  expect(fcpxmlFaults(text)).toEqual([]);
  const { cuts, length } = readFcpxml(text);
  expect(length).toBe(5);
  // The first boundary, 1.5 seconds, is 37.5 frames and moves to frame 38; the second clip takes
  // up the difference and still ends at 3.
  expect(cuts.map(({ file, start, end }) => [file, start, end])).toEqual([
    ['/card/a.mp4', 0, 1.52],
    ['/card/b & c.mov', 1.52, 3],
    ['/card/a.mp4', 3, 5],
  ]);
  // Second 2 lies between frames at 29.97; the nearest, frame 60, is at 2.002, which two decimals
  // of closeness allow.
  expect(cuts[1]?.sourceIn).toBeCloseTo(2, 2);
  expect(cuts.map(({ speed }) => speed)).toEqual([1, 1, 0.5]);
  // The file used twice has one asset, so the stamped file comes second: 107892 × 1001 =
  // 107999892. Without a timecode the clock starts at zero.
  const [first, second] = elementsOf(parseXml(text), 'asset');
  expect(first?.attributes.start).toBe('0s');
  expect(second?.attributes.start).toBe('107999892/30000s');
  expect(elementAt(second as never, 'media-rep')?.attributes.src).toBe(
    'file:///card/b%20&%20c.mov',
  );
});
