/*
 * Runs hover scrubbing and bulk thumbnails against a mocked index and decoder, so that the order
 * of decodes and the release of each picture can be checked. A path in `tracks` is decoded in the
 * page; one that is missing there, such as `/old.avi`, goes to the bridge's scrub functions, whose
 * opening and closing are noted in `native`. The scrubber keeps its state between calls, so each
 * test ends by closing it and letting running decodes finish.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Mp4VideoTrack } from '../mp4/mp4-track.ts';
import type { Decode } from './decoder.ts';

/** Groups of 60 frames at 25 a second; each sample is one byte long. */
const GROUP = 60;
const FRAMES = 600;
const tracks = new Map<string, Mp4VideoTrack>();

/**
 * Frame n has the time n, which at a timescale of 25 is n / 25 seconds, and lies at byte n. The
 * same array serves as `dts` and `cts`, so no frame is shown out of decoding order.
 */
const times = Float64Array.from({ length: FRAMES }, (_, frame) => frame);
const track: Mp4VideoTrack = {
  codec: 'avc1.640028',
  description: new Uint8Array(),
  width: 1920,
  height: 1080,
  rotation: 90,
  timescale: 25,
  hidden: 0,
  duration: FRAMES / 25,
  sampleCount: FRAMES,
  offsets: times,
  sizes: null,
  uniformSize: 1,
  dts: times,
  cts: times,
  sync: Uint8Array.from(times, (frame) => (frame % GROUP === 0 ? 1 : 0)),
};

interface Picture {
  sample: number;
  released: boolean;
}

/** Every decode that was ordered, and every picture that was made. */
let decodes: { from: number; to: number }[];
let pictures: Picture[];
let native: string[];

vi.mock('../mp4/mp4-index.ts', () => ({
  MAX_MP4_READ_BYTES: 1000,
  loadMp4Index: async (path: string) => tracks.get(path) ?? null,
}));

vi.mock('./decoder.ts', () => ({
  hasVideoDecoder: () => true,
  isCodecSupported: async () => true,
  decodeSamples: (
    order: { from: number; to: number; isWanted?: (sample: number) => boolean },
    onPicture: (sample: number, bitmap: ImageBitmap) => void,
  ): Decode => {
    const { from, to, isWanted = () => true } = order;
    decodes.push({ from, to });
    // What is wanted is settled when the decode is ordered, not when its pictures come.
    const wanted = Array.from({ length: to - from }, (_, i) => from + i).filter(isWanted);
    const done = (async () => {
      // The short wait lets a test act between the order and its pictures, as a real decoder
      // would.
      await new Promise((resolve) => setTimeout(resolve, 2));
      for (const sample of wanted) {
        const picture = { sample, released: false };
        pictures.push(picture);
        const close = () => {
          // Releasing a picture twice fails here.
          expect(picture.released).toBe(false);
          picture.released = true;
        };
        // The bitmap is the noted picture itself with a `close` added, so `sample` can be read
        // from it and its release shows in `pictures`.
        onPicture(sample, Object.assign(picture, { close }) as unknown as ImageBitmap);
      }
    })();
    return { done, cancel: () => {} };
  },
}));

const { decodeThumbnails } = await import('./bulk-thumbnails.ts');
const { closeHoverScrub, hoverScrubFrame, hoverScrubFrameSync, openHoverScrub } = await import(
  './hover-scrub.ts'
);

const pause = (ms = 20) => new Promise((resolve) => setTimeout(resolve, ms));
const kept = () => pictures.filter(({ released }) => !released);
const sampleOf = (frame: unknown) => (frame as { bitmap: Picture } | null)?.bitmap?.sample;

beforeEach(() => {
  decodes = [];
  pictures = [];
  native = [];
  tracks.clear();
  tracks.set('/a.mp4', track).set('/b.mp4', track);
  vi.stubGlobal('window', {
    desktopBridge: {
      readFileChunk: async (_path: string, _offset: number, size: number) => new Uint8Array(size),
      scrubOpen: async (path: string) => {
        native.push(path);
        return { width: 2, height: 1, duration: 4 };
      },
      // Answers with the second that was asked for, so a test can tell which seek a frame came
      // from.
      scrubSeek: async (seconds: number) => Uint8Array.of(seconds),
      scrubClose: async () => void native.push('close'),
    },
  });
});
afterEach(async () => {
  closeHoverScrub();
  // Decodes still under way need the stubs until they are done.
  await pause();
  vi.unstubAllGlobals();
});

describe('decoding in the page', () => {
  test('of two openings in a row the second wins', async () => {
    const opened = [openHoverScrub('/a.mp4', 320), openHoverScrub('/b.mp4', 320)];
    const [first, second] = await Promise.all(opened);
    expect(first).toBeNull();
    expect(second).toEqual({
      width: 1920,
      height: 1080,
      duration: 24,
      rotation: 90,
      engine: 'v2',
    });
  });

  // The end is the later of wanted + 13 and start + 26, but not past the next key frame: 40 gives
  // 53, 2 gives 26 rather than 15, and 110 would give 123 but stops at 120.
  test.each([
    { wanted: 40, from: 0, to: 53 },
    { wanted: 2, from: 0, to: 26 },
    { wanted: 110, from: 60, to: 120 },
  ])('to reach frame $wanted, frames $from to $to are decoded', async ({ wanted, from, to }) => {
    await openHoverScrub('/a.mp4', 320, { rotation: 180 });
    const frame = await hoverScrubFrame(wanted / 25);
    // Only the first decode is compared, since neighbouring groups may be fetched after it.
    expect(decodes[0]).toEqual({ from, to });
    expect(frame).toMatchObject({ bitmap: { sample: wanted }, rotation: 180 });
  });

  test('a new place shows its key frame first and then the exact one', async () => {
    await openHoverScrub('/a.mp4', 320);
    const look = () => hoverScrubFrameSync(100 / 25);
    expect(look()).toMatchObject({ bitmap: null, exact: false });
    await pause();
    // One look orders the key frame alone; the exact picture is decoded only after the second look
    // below.
    expect(decodes).toEqual([{ from: 60, to: 61 }]);
    expect(look()).toMatchObject({ bitmap: { sample: 60 }, exact: false });
    await pause();
    expect(look()).toMatchObject({ bitmap: { sample: 100 }, exact: true });
  });

  test('a pointer that rests on a film of key frames alone does not end its preview', async () => {
    tracks.set('/intra.mov', { ...track, sync: new Uint8Array(FRAMES).fill(1) });
    await openHoverScrub('/intra.mov', 320);
    const look = async (frame: number) => {
      // Looks again and again at a frame that is already held, as a resting pointer does.
      for (let turn = 0; turn < 6; turn++) {
        hoverScrubFrameSync(frame / 25);
        await pause(5);
      }
      return hoverScrubFrameSync(frame / 25);
    };
    expect(await look(100)).toMatchObject({ bitmap: { sample: 100 }, exact: true });
    // Had the decode loop ended before it was noted as running, it would seem busy for good and
    // this frame would never come.
    await expect(hoverScrubFrame(300 / 25)).resolves.toMatchObject({ bitmap: { sample: 300 } });
  });

  test('only so many pictures are held, and none after the end', async () => {
    await openHoverScrub('/a.mp4', 320);
    for (let frame = 0; frame < FRAMES; frame += 10) {
      await hoverScrubFrame(frame / 25);
      await pause(5);
      expect(kept().length).toBeLessThanOrEqual(220);
    }
    // Shows that pictures were really dropped on the way; with fewer made, the limit might hold by
    // itself.
    expect(pictures.length).toBeGreaterThan(400);

    hoverScrubFrameSync(1);
    // Ordered but not awaited, so that the closing overtakes it: it has to resolve with null
    // instead of hanging.
    const late = hoverScrubFrame(1);
    closeHoverScrub();
    await expect(late).resolves.toBeNull();
    await pause();
    expect(kept()).toEqual([]);
    expect(hoverScrubFrameSync(1)).toBeNull();
  });

  test('the same file keeps its pictures, another one drops them', async () => {
    await openHoverScrub('/a.mp4', 320);
    await hoverScrubFrame(0);
    // Lets decodes that go on after the first frame end, so that the count stands still.
    await pause();
    const held = kept().length;
    await openHoverScrub('/a.mp4', 320);
    expect(kept()).toHaveLength(held);
    expect(sampleOf(hoverScrubFrameSync(0))).toBe(0);
    await openHoverScrub('/b.mp4', 320);
    expect(kept()).toEqual([]);
  });
});

// Seconds 1 and 2 share key frame 0 and second 5 needs 120, so 2 comes before 5 although it was
// asked for last. The throw at 1 does not cost 2 its picture.
test('moments get the picture of their key frame, one file after another, until cancelled', async () => {
  const shown: string[] = [];
  const decode = (path: string, times: number[], onShown = () => {}) =>
    decodeThumbnails(
      path,
      times.map((at) => ({ at })),
      ({ at }, bitmap, rotation) => {
        expect(rotation).toBe(90);
        shown.push(`${path} ${at}: ${(bitmap as unknown as Picture).sample}`);
        onShown();
        if (at === 1) throw new Error('This tile has gone');
      },
    );
  decode('/a.mp4', [1, 5, 2]);
  // Cancels from within its first picture, so the key frames for 9 and 20 are not decoded. The job
  // after it is cancelled before its turn, which leaves three decodes in all.
  const cancelMidway = decode('/b.mp4', [0, 9, 20], () => cancelMidway());
  decode('/b.mp4', [3])();
  await expect.poll(() => shown.length).toBe(4);
  // Gives a job that ignored its cancelling time to show itself.
  await pause(60);
  expect(shown).toEqual(['/a.mp4 1: 0', '/a.mp4 2: 0', '/a.mp4 5: 120', '/b.mp4 0: 0']);
  expect(decodes).toHaveLength(3);
  expect(kept()).toEqual([]);
});

describe('the back-end’s decoder', () => {
  test('takes over what the page cannot decode, once the pointer rests', async () => {
    const opening = openHoverScrub('/old.avi', 320, { rotation: 90 });
    await pause();
    // After 20 ms the bridge has not been asked to open anything yet: the opening waits for the
    // pointer to rest.
    expect(native).toEqual([]);
    await expect(opening).resolves.toMatchObject({ engine: 'ipc', rotationOverride: 90 });
    // This engine has no picture at hand for the synchronous call; frames come only from the
    // awaited one.
    expect(hoverScrubFrameSync(3)).toBeNull();
    await expect(hoverScrubFrame(3)).resolves.toEqual(Uint8Array.of(3));
    const late = hoverScrubFrame(2);
    closeHoverScrub();
    await expect(late).resolves.toBeNull();
  });

  test('is not opened for a pointer that passes by', async () => {
    const opening = openHoverScrub('/old.avi', 320);
    await pause();
    closeHoverScrub();
    await expect(opening).resolves.toBeNull();
    // Closing during the wait means `scrubOpen` is not called at all, while `scrubClose` still is.
    expect(native).toEqual(['close']);
  });
});
