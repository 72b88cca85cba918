/*
 * Holds the MP4 index against what ffprobe and decoded frame numbers say of the same clips. Clips
 * are made with ffmpeg in one temporary folder, and a stubbed bridge serves them, or buffers made
 * up in memory, to the loader. The index cache outlives a single test, so clips have names of
 * their own, except where a file is replaced on purpose. The last group looks up which sample is
 * on screen at a given time.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { type ClipOptions, makeNumberedClip, readNumbers } from '../../../tests/support/clips.ts';
import { makeMedia, tone, video } from '../../../tests/support/media.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { indexedVideoDuration, loadMp4Index } from './mp4-index.ts';
import type { Mp4VideoTrack } from './mp4-track.ts';
import { sampleAtTime, sampleSize } from './samples.ts';

const run = promisify(execFile);

/** A bridge that reads files, some of them made up; keeps the reads it was asked for. */
const bridgeOver = (made: Record<string, Buffer> = {}) => {
  // The caller gets this very array, which grows with each read, so a test can watch it while an
  // index loads.
  const reads: [offset: number, size: number][] = [];
  const bytesOf = (path: string) => made[path] ?? readFileSync(path);
  // The stub is taken away after each test, so each one has to call this before it loads anything.
  vi.stubGlobal('window', {
    desktopBridge: {
      statFile: async (path: string) => {
        // The time of a made-up file stays 0, so only another length makes it a new file to the
        // cache.
        if (made[path]) return { size: made[path].length, mtimeMs: 0 };
        const found = statSync(path, { throwIfNoEntry: false });
        return found ? { size: found.size, mtimeMs: found.mtimeMs } : null;
      },
      readFileChunk: async (path: string, offset: number, size: number) => {
        reads.push([offset, size]);
        // `subarray` stops at the end of the file, so a read beyond it gives fewer bytes. The copy
        // has a buffer of its own that begins at 0, unlike a Buffer that may lie within a larger
        // one.
        return new Uint8Array(bytesOf(path).subarray(offset, offset + size));
      },
    },
  });
  return reads;
};

const indexOf = async (path: string): Promise<Mp4VideoTrack> => {
  const track = await loadMp4Index(path);
  if (!track) throw new Error(`No index of ${path}`);
  return track;
};

const samplesOf = (track: Mp4VideoTrack) =>
  Array.from(track.offsets, (offset, sample) => ({
    pts: track.cts[sample],
    dts: track.dts[sample],
    size: sampleSize(track, sample),
    pos: offset,
    key: track.sync[sample] === 1,
  }));

const packetsOf = async (path: string) => {
  // Edit lists are ignored, so that the times are those of the samples themselves, as in the
  // track, and not shifted to where playing begins.
  const { stdout } = await run('ffprobe', [
    ...['-v', 'error', '-ignore_editlist', '1', '-select_streams', 'v:0'],
    ...['-show_entries', 'packet=pts,dts,size,pos,flags', '-of', 'json', path],
  ]);
  const { packets } = JSON.parse(stdout) as {
    packets: { pts: number; dts: number; size: string; pos: string; flags: string }[];
  };
  // ffprobe writes size and place as text, hence the conversion before they are compared.
  return packets.map(({ pts, dts, size, pos, flags }) => ({
    pts,
    dts,
    size: Number(size),
    pos: Number(pos),
    key: flags.startsWith('K'),
  }));
};

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-mp4-'));
});
afterAll(() => removeFolder(folder));
afterEach(() => vi.unstubAllGlobals());

const clips: Record<string, ClipOptions> = {
  'index-behind.mp4': {},
  'index-in-front.mov': { indexInFront: true },
  'b-frames.mp4': { bFrames: 3 },
  'all-key.mp4': { group: 1 },
  'hevc.mp4': {
    encoder: ['-c:v', 'libx265', '-preset', 'ultrafast', '-x265-params', 'log-level=none'],
  },
};

test.each(Object.entries(clips))('%s is indexed to the sample', async (name, options) => {
  bridgeOver();
  const path = await makeNumberedClip(folder, name, { frames: 120, ...options });
  const track = await indexOf(path);
  expect(samplesOf(track)).toEqual(await packetsOf(path));
  expect(track).toMatchObject({ width: 320, height: 180, sampleCount: 120, rotation: 0 });
  // 120 frames at 25 a second last 4.8 seconds.
  expect(await indexedVideoDuration(path)).toBeCloseTo(4.8, 5);
});

test('sound in front of the picture is passed over, and the turn is read', async () => {
  bridgeOver();
  const silent = await makeNumberedClip(folder, 'turned.mp4', { frames: 25, rotation: 270 });
  // The tone is input 0 and is mapped first, so the sound track precedes the picture, which is
  // copied unchanged.
  const both = [...tone(1), '-i', silent, '-map', '0', '-map', '1', '-c:v', 'copy'];
  const path = await makeMedia(folder, 'sound-first.mp4', ...both);
  expect(await indexOf(path)).toMatchObject({ rotation: 270, sampleCount: 25 });
  expect(samplesOf(await indexOf(path))).toEqual(await packetsOf(path));
});

test('a picture of wide pixels is as wide as it is seen', async () => {
  bridgeOver();
  const path = await makeMedia(folder, 'wide.mp4', ...video(1, '144x108'), '-vf', 'setsar=4/3');
  // 144 stored pixels, each 4/3 as wide as high, are seen as 192.
  expect(await indexOf(path)).toMatchObject({ width: 192, height: 108 });
});

test('an index behind a large body costs one small read a box and then its own', async () => {
  const real = readFileSync(await makeNumberedClip(folder, 'real.mp4', { frames: 5 }));
  // A box begins with its size, four bytes in front of its type. The index lies at the end of this
  // clip, so the slice holds it alone.
  const moov = real.subarray(real.indexOf('moov') - 4);
  const type = real.subarray(0, real.readUInt32BE(0));
  const body = Buffer.alloc(16 + 5000);
  // Size 1 sends the reader to the 64 bits behind the type, where the real length of 5016 is
  // written. This is the long form that very large bodies need.
  body.writeUInt32BE(1);
  body.write('mdat', 4);
  body.writeBigUInt64BE(BigInt(body.length), 8);
  const reads = bridgeOver({ 'large.mp4': Buffer.concat([type, body, moov]) });
  expect(await indexOf('large.mp4')).toMatchObject({ sampleCount: 5 });
  const [first, second] = [type.length, type.length + body.length];
  // Each box costs 16 bytes, enough for a long header too. The body is never read, and the index
  // is read whole from where its header was found.
  expect(reads).toEqual([
    [0, 16],
    [first, 16],
    [second, 16],
    [second, moov.length],
  ]);
  // Size and time are as before, so the cache answers and the count stays at four.
  await loadMp4Index('large.mp4');
  expect(reads).toHaveLength(4);
});

test('an index that is no longer wanted is not read to its end', async () => {
  const reads = bridgeOver();
  const path = await makeNumberedClip(folder, 'passed.mp4', { frames: 5 });
  // The answer turns to no after the second read, so two headers are fetched and a third read is
  // not begun.
  expect(await loadMp4Index(path, () => reads.length < 2)).toBeNull();
  expect(reads).toHaveLength(2);
  // The load that was given up left nothing in the cache, so this one starts anew and finishes.
  expect(await loadMp4Index(path)).not.toBeNull();
});

test('a new recording under an old name gets its own index', async () => {
  bridgeOver();
  const record = (frames: number) => makeNumberedClip(folder, 'C0001.MP4', { frames });
  const path = await record(5);
  expect(await indexOf(path)).toMatchObject({ sampleCount: 5 });
  // Written over the first clip at the same path: only the changed stamp tells the loader that its
  // cached 5 frames are out of date.
  await record(9);
  expect(await indexOf(path)).toMatchObject({ sampleCount: 9 });
  expect(await indexedVideoDuration(path)).toBeCloseTo(0.36);
});

test('a film in fragments is not taken for its first one', async () => {
  bridgeOver();
  const path = await makeNumberedClip(folder, 'fragments.mp4', {
    encoder: ['-c:v', 'libx264', '-preset', 'ultrafast', '-movflags', 'frag_keyframe'],
  });
  // Samples of such a film are described in its fragments, outside the `moov` box, so no length is
  // given rather than a wrong one.
  expect(await indexedVideoDuration(path)).toBeNull();
});

test('what is no film, has gone or breaks off gives nothing, and is tried again', async () => {
  const whole = readFileSync(await makeNumberedClip(folder, 'whole.mp4', { frames: 5 }));
  // A copy, since `whole` has to stay intact for the cases below.
  const endless = Buffer.from(whole);
  // Each of 40 million samples one byte long.
  endless.writeUInt32BE(1, endless.indexOf('stsz') + 8);
  // Behind the letters `stsz` come four bytes of version and flags, then the size that all samples
  // share at 8 and their count at 12. The count is far beyond what this small file can hold.
  endless.writeUInt32BE(40_000_000, endless.indexOf('stsz') + 12);
  const made: Record<string, Buffer> = {
    'endless.mp4': endless,
    'empty.mp4': Buffer.alloc(0),
    'text.mp4': Buffer.from('Dear guests, we thank you for coming to our wedding.'),
    'broken.mp4': whole.subarray(0, -100),
  };
  bridgeOver(made);
  for (const path of [...Object.keys(made), join(folder, 'gone.mp4')]) {
    expect(await loadMp4Index(path), path).toBeNull();
    expect(await indexedVideoDuration(path), path).toBeNull();
  }
  // Failures are not kept, so the same path loads as soon as the whole file is there.
  made['broken.mp4'] = whole;
  expect(await loadMp4Index('broken.mp4')).not.toBeNull();
});

describe('the sample on screen', () => {
  // Samples are stored in decoding order, which B-frames make differ from the order they are shown
  // in. Sorting their numbers by `cts` gives the shown order, and the place of the found sample in
  // it is the frame's number on screen.
  const rank = (track: Mp4VideoTrack) => {
    const shown = Array.from(track.cts.keys()).sort(
      (a, b) => (track.cts[a] ?? 0) - (track.cts[b] ?? 0),
    );
    return (seconds: number) => shown.indexOf(sampleAtTime(track, seconds));
  };
  // In open groups, frames shown before a key frame may be stored after it, so the last key frame
  // is not a safe border between times.
  const openGroups = ['-c:v', 'libx264', '-x264-params', 'open-gop=1:keyint=25:min-keyint=1'];

  test.each<[string, ClipOptions]>([
    ['no-b.mp4', {}],
    ['b.mp4', { bFrames: 3 }],
    ['open.mp4', { bFrames: 3, encoder: openGroups }],
  ])('is the right one at every frame’s own time and within it: %s', async (name, options) => {
    bridgeOver();
    const path = await makeNumberedClip(folder, name, { frames: 100, fps: 30, ...options });
    const frameAt = rank(await indexOf(path));
    const frames = Array.from({ length: 100 }, (_, frame) => frame);
    expect(frames.map((frame) => frameAt(frame / 30))).toEqual(frames);
    // At 0.9 of its length a frame still has to be the one on screen, not the next.
    expect(frames.map((frame) => frameAt((frame + 0.9) / 30))).toEqual(frames);
    // Times before the start and NaN give the first frame, and those past the end the last one.
    expect([frameAt(-1), frameAt(Number.NaN), frameAt(60)]).toEqual([0, 0, 99]);
  });

  test('in a clip that was cut without new encoding is the one that its film shows there', async () => {
    bridgeOver();
    const whole = await makeNumberedClip(folder, 'uncut.mp4', { frames: 100, bFrames: 2 });
    // Copying can only begin at a key frame, so the cut keeps earlier samples and an edit list
    // hides them.
    const path = await makeMedia(folder, 'cut.mp4', '-ss', '1.2', '-i', whole, '-c', 'copy');
    const numbers = await readNumbers(path);
    const track = await indexOf(path);
    const frameAt = rank(track);
    // 1.2 seconds at 25 frames are 30, the first number seen.
    expect(numbers[0]).toBe(30);
    // The hidden samples are in the index too, so places in it equal the numbers of the uncut
    // film: time 0 has to find 30, not 0.
    expect(numbers.map((_, frame) => frameAt(frame / 25))).toEqual(numbers);
    // Only what is shown counts: 70 of 100 frames at 25 a second.
    expect(track.duration).toBeCloseTo(2.8);
  });
});
