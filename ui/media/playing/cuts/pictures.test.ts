import { afterEach, expect, test, vi } from 'vitest';
import { createPictures } from './pictures.ts';

afterEach(() => vi.unstubAllGlobals());

test('a source that the page cannot play is awaited until its proxy is made, or cannot be', async () => {
  const videos: EventTarget[] = [];
  const createElement = () => {
    const video = Object.assign(new EventTarget(), {
      ...{ paused: true, readyState: 0, currentTime: 0, pause: () => {} },
      hasAttribute: () => true,
    });
    videos.push(video);
    return video;
  };
  vi.stubGlobal('document', { createElement });
  let giveUp = () => {};
  const footage = { url: 'media:/hevc.mov', turned: 0 };
  const pictures = createPictures({
    screen: { draw: () => {}, clear: () => {} },
    sources: {
      get: () => footage,
      prepare: () => {},
      ensure: () =>
        new Promise((resolve) => {
          giveUp = resolve;
        }),
      close: () => {},
    },
    onArrival: () => {},
  });
  const cut = { id: 'a', file: '/hevc.mov', in: 0, dur: 4, speed: 1 };
  const isSettled = () => pictures.show([cut], { index: 0, offset: 0 }, false);
  expect(isSettled()).toBe(false);
  videos[0]?.dispatchEvent(new Event('error'));
  expect(isSettled()).toBe(false);
  giveUp();
  await vi.waitFor(() => expect(isSettled()).toBe(true));
});
