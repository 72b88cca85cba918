import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShotPicture } from '../model/shot-picture.ts';
import { createShotPreview } from './shot-preview.ts';
import { loadShotStill } from './shot-still.ts';

vi.mock('./shot-still.ts', () => ({ loadShotStill: vi.fn(async () => null) }));

/** What a canvas shows is told by its width: there is none in this place. */
const canvas = () => {
  const own = { width: 0, height: 0, style: {}, remove: () => {} };
  // Drawing copies the width of its source to the canvas, which is how a test can see it.
  const drawImage = ({ width }: { width: number }) => {
    own.width = width;
  };
  return Object.assign(own, {
    getContext: () => ({ canvas: own, drawImage }),
  });
};

class Frame {
  width = 4;
  height = 2;
  getContext = () => null;
}

/**
 * Read at each call of the bridge, so a test can turn it on midway and slow only what is opened
 * afterwards.
 */
let isSlow: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  isSlow = false;
  vi.stubGlobal('document', { createElement: canvas });
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16));
  // Taken after the fake timers are installed, so that it cancels what the fake `setTimeout` above
  // has started.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  vi.stubGlobal('ImageData', class {});
  vi.stubGlobal('OffscreenCanvas', Frame);
  const later = <Answer>(answer: Answer) =>
    new Promise<Answer>((resolve) => setTimeout(resolve, isSlow ? 60_000 : 10, answer));
  vi.stubGlobal('window', {
    desktopBridge: {
      scrubOpen: () => later({ width: 4, height: 2, fps: 25 }),
      // 32 bytes fill one frame of 4 by 2 pixels at four bytes a pixel.
      scrubSeek: () => later(new Uint8Array(32)),
      scrubExtend: async () => -1,
      scrubClose: async () => {},
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const shot = (name: string): ShotPicture => ({
  path: `/${name}`,
  name,
  rotation: null,
  start: 0,
  span: 2,
});

/** There is no film that it could show. */
const openViewer = () => {
  const viewer = canvas();
  const preview = createShotPreview({
    hasRound: () => false,
    isRoundPlaying: () => false,
    gradeOf: () => null,
  });
  preview.attach(viewer as never);
  return { viewer, preview };
};

test('a tile that the pointer only crosses leaves the last shot in a viewer without a film', async () => {
  const { viewer, preview } = openViewer();
  const tile = { ownerDocument: document, append: () => {} } as unknown as HTMLElement;
  // Halfway into a span of 2 seconds from 0 is the time 1 that is expected at the end.
  preview.enter(shot('a.mp4'), tile, 0.5);
  await vi.advanceTimersByTimeAsync(1000);
  preview.leave();
  preview.enter(shot('b.mp4'), tile, 0);
  // 50 ms on the second tile are too few to replace the first shot, and the long wait after
  // leaving shows that nothing arrives late.
  await vi.advanceTimersByTimeAsync(50);
  preview.leave();
  await vi.advanceTimersByTimeAsync(1000);
  expect(viewer.width).toBe(4);
  expect(preview.state.getState()).toMatchObject({ shot: { name: 'a.mp4' }, time: 1 });
});

test('a format that nothing here decodes is seen by the picture of its shot', async () => {
  vi.stubGlobal('createImageBitmap', async () => ({ width: 320, height: 180 }));
  vi.mocked(loadShotStill).mockResolvedValueOnce({} as HTMLImageElement);
  // The bridge opens nothing here, so the width of 320 can come only from the still. The bridge is
  // made anew before each test, so this does not carry over.
  Object.assign(window.desktopBridge ?? {}, { scrubOpen: async () => null });
  const { viewer, preview } = openViewer();
  preview.show(shot('prores.mov'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(viewer.width).toBe(320);
});

test('the last shot does not stand for one that takes long to open', async () => {
  const { viewer, preview } = openViewer();
  preview.show(shot('a.mp4'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(viewer.width).toBe(4);

  isSlow = true;
  // The same shot is opened again and slowly: its old picture may stay, since it is still the
  // right one.
  preview.show(shot('a.mp4'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(viewer.width).toBe(4);
  preview.show(shot('b.mp4'));
  // For another shot the old picture stays for a moment, to avoid a flash of empty viewer, but is
  // gone by 1100 ms although opening takes 60 seconds.
  await vi.advanceTimersByTimeAsync(100);
  expect(viewer.width).toBe(4);
  await vi.advanceTimersByTimeAsync(1000);
  expect(viewer.width).toBe(0);
});
