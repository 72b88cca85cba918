/*
 * Drives createPictures with fake videos, so that loading, failing and presenting happen on
 * command. The decks get them through a stubbed document.createElement, which has to stand before
 * createPictures is called. `videos` keeps them in the order of the decks, and what show returns
 * or draws tells the outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPictures } from './pictures.ts';
import { NO_SOURCES } from './sources.ts';

/** A video that is told what happens to it. */
const createVideo = () => {
  let see: VideoFrameRequestCallback = () => {};
  return Object.assign(new EventTarget(), {
    ...{ src: '', paused: true, seeking: false, readyState: 0, currentTime: 0, duration: 10 },
    pause: () => {},
    play: async () => {},
    // A deck ignores the error of a video without a src; this makes a dispatched one count.
    hasAttribute: () => true,
    requestVideoFrameCallback: (callback: VideoFrameRequestCallback) => {
      see = callback;
    },
    // Stamped with the present moment: a stamp from before the deck last left its picture would
    // leave isSeen false.
    present: (mediaTime = 0) => {
      const presentationTime = performance.now();
      see(presentationTime, { presentationTime, mediaTime } as VideoFrameCallbackMetadata);
    },
  });
};

let videos: ReturnType<typeof createVideo>[];
beforeEach(() => {
  videos = [];
  const createElement = () => {
    const video = createVideo();
    videos.push(video);
    return video;
  };
  vi.stubGlobal('document', { createElement });
});
afterEach(() => vi.unstubAllGlobals());

const cut = { id: 'a', file: '/clip.mov', in: 0, dur: 4, speed: 1 };

test('a source that the page cannot play is awaited until its proxy is made, or cannot be', async () => {
  let giveUp = () => {};
  const footage = { url: 'media:/hevc.mov', turned: 0 };
  const pictures = createPictures({
    screen: { draw: () => {}, clear: () => {} },
    sources: {
      ...NO_SOURCES,
      get: () => footage,
      // Open until giveUp is called; meanwhile show answers false even though the deck is broken.
      ensure: () =>
        new Promise((resolve) => {
          giveUp = resolve;
        }),
    },
    onArrival: () => {},
  });
  const isSettled = () => pictures.show([cut], { index: 0, offset: 0 }, false);
  expect(isSettled()).toBe(false);
  videos[0]?.dispatchEvent(new Event('error'));
  expect(isSettled()).toBe(false);
  giveUp();
  // The file leaves the awaited ones only once the code after the promise has run, hence the
  // polling.
  await vi.waitFor(() => expect(isSettled()).toBe(true));
});

test('a picture stays until the next one is there, not only said to be', () => {
  const drawn: string[] = [];
  let footage = { url: 'media:/clip.mov', turned: 0 };
  const show = () => pictures.show([cut], { index: 0, offset: 0 }, false);
  const pictures = createPictures({
    screen: { draw: ({ src }) => drawn.push(src), clear: () => drawn.push('nothing') },
    sources: { ...NO_SOURCES, get: () => footage },
    onArrival: show,
  });
  const load = () => {
    const video = videos.find(({ src }) => src === footage.url);
    Object.assign(video ?? {}, { readyState: 4 });
    for (const event of ['loadeddata', 'canplay']) video?.dispatchEvent(new Event(event));
    return video;
  };
  show();
  load()?.present();
  expect(new Set(drawn)).toEqual(new Set(['media:/clip.mov']));

  // Footage is compared by identity, so a new object makes the deck load again with isSeen false.
  // Loading events alone then draw nothing; a presented frame does.
  footage = { url: 'media:/proxy.mp4', turned: 90 };
  pictures.renew(cut.file);
  const proxy = load();
  expect(drawn).not.toContain('media:/proxy.mp4');
  proxy?.present();
  expect(drawn.at(-1)).toBe('media:/proxy.mp4');
  expect(drawn).not.toContain('nothing');
});

test('a video that runs ahead of the film shows nothing of what follows the cut', () => {
  let drawn = 0;
  const footage = { url: 'media:/clip.mov', turned: 0 };
  const pictures = createPictures({
    screen: { draw: () => drawn++, clear: () => {} },
    sources: { ...NO_SOURCES, get: () => footage },
    onArrival: () => {},
  });
  const play = (mediaTime: number) => {
    video?.present(mediaTime);
    drawn = 0;
    pictures.show([cut], { index: 0, offset: 3.99 }, true);
    return drawn;
  };
  pictures.show([cut], { index: 0, offset: 0 }, false);
  const video = videos.find(({ src }) => src !== '');
  Object.assign(video ?? {}, { readyState: 4, paused: false, currentTime: 3.99 });
  // The cut ends at source second 0 + 4 × 1 = 4, less a tolerance of 0.001: a picture that begins
  // at 3.96 is drawn, one at 4 lies beyond 3.999 and is not.
  expect([3.96, 4].map(play)).toEqual([1, 0]);
});
