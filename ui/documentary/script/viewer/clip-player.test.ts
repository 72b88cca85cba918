/*
 * Drives the player with fake media elements and checks what it reports, what it skips and how
 * picture and recorder keep together. Events are dispatched synchronously, so each expectation can
 * follow directly on the action. The tests cover a cut preview, a camera's own file and a file
 * with a separate recorder.
 */
import { expect, test, vi } from 'vitest';
import { createClipPlayer } from './clip-player.ts';
import type { ViewerClip, ViewerReport } from './model/viewer-clip.ts';

// The callback is never run, so `watch` does one round per `play` event and the rest is moved on
// by the tests.
vi.stubGlobal('requestAnimationFrame', () => 0);
vi.stubGlobal('cancelAnimationFrame', () => {});

/** Plays nothing, and is at once where it is sent. */
class Video extends EventTarget {
  paused = true;
  seeking = false;
  muted = false;
  playbackRate = 1;
  readyState = 4;
  #time = 0;
  get currentTime() {
    return this.#time;
  }
  /**
   * Seeking ends within the assignment: a jump made by the player calls its `seeked` reaction
   * before the next statement runs.
   */
  set currentTime(time) {
    this.#time = time;
    this.tell('seeked');
  }
  async play() {
    this.paused = false;
    this.tell('play');
  }
  pause() {
    if (this.paused) return;
    this.paused = true;
    this.tell('pause');
  }
  tell(type: string) {
    this.dispatchEvent(new Event(type));
  }
  /**
   * Goes round the setter, as time that passes in playback is no seek.
   */
  playTo(time: number) {
    this.#time = time;
    this.tell('timeupdate');
  }
}

/**
 * Two and three seconds, which make up the five seconds of the preview.
 */
const SOURCE = [
  { start: 10, end: 12 },
  { start: 20, end: 23 },
];
const preview: ViewerClip = {
  ...{ id: 'one', path: '/a.mp4', text: '', url: 'one', audioUrl: null, sourceRanges: SOURCE },
  ...{ start: 0, end: 5, autoplay: true, playToken: 1 },
};

const open = (clip: ViewerClip) => {
  const [video, sound] = [new Video(), new Video()];
  const player = createClipPlayer();
  let last: ViewerReport | null = null;
  const screen = { video, sound } as unknown as Parameters<typeof player.attach>[0];
  const leave = player.attach(screen, (report) => (last = report));
  player.load(clip);
  return { video, sound, player, leave, last: () => last };
};

test('a preview is played to its end and then from its start; it tells where its camera is', () => {
  const { video, player, leave, last } = open(preview);
  expect(last()).toEqual({ id: 'one', path: '/a.mp4', playing: true, time: 10 });
  video.playTo(3);
  // Second 3 of the preview is one second into the second range, after the two of the first: 20 +
  // 1.
  expect(last()).toMatchObject({ playing: true, time: 21 });
  video.playTo(5);
  expect(last()).toMatchObject({ playing: false, time: 23 });
  player.toggle();
  expect(last()).toMatchObject({ playing: true, time: 10 });

  // The same address again, and nothing that should start by itself.
  video.playTo(4);
  player.load({ ...preview, autoplay: false });
  expect(last()).toMatchObject({ playing: false, time: 10 });
  player.toggle();
  leave();
  expect(video.paused).toBe(true);
});

test('of a camera’s own file only the clip is heard', () => {
  const { video, last } = open({ ...preview, start: 10, end: 23, ranges: SOURCE });
  expect(last()).toMatchObject({ playing: true, time: 10 });
  video.playTo(12.01);
  // 12.01 lies in the gap between the ranges, so the player jumps to 20.
  expect(last()).toMatchObject({ playing: true, time: 20 });
  video.playTo(23);
  expect(video.paused).toBe(true);
});

const recorded = { ...preview, start: 10, end: 23, ranges: SOURCE, audioUrl: 'bed' };

test('a recorder is heard in place of its camera, and leaves out what the clip does', () => {
  const { video, sound, player, leave, last } = open(recorded);
  const now = () => [video.muted, video.paused, sound.paused, sound.currentTime, video.currentTime];
  expect(now()).toEqual([true, false, false, 10, 10]);
  sound.playTo(12.01);
  // The picture is 10 seconds behind after the jump, more than the one second it may hurry, so it
  // is sent there too.
  expect(now()).toEqual([true, false, false, 20, 20]);
  player.toggle();
  expect(now()).toEqual([true, true, true, 20, 20]);
  expect(last()).toMatchObject({ playing: false, time: 20 });
  player.toggle();
  sound.playTo(23);
  // The end of the last range pauses the recorder; the picture is then stopped and set to the same
  // place.
  expect(now()).toEqual([true, true, true, 23, 23]);
  player.load(preview);
  expect([video.muted, video.paused, sound.paused]).toEqual([false, false, true]);
  leave();
});

test('a recorder does not wait for its picture, which hurries after it once it is open', () => {
  const { video, sound, last } = open({ ...recorded, autoplay: false });
  video.readyState = 1;
  sound.play();
  sound.playTo(11.8);
  expect(last()).toMatchObject({ playing: true, time: 11.8 });
  expect([sound.paused, video.currentTime]).toEqual([false, 10]);
  video.readyState = 4;
  sound.playTo(11.9);
  // The picture was 1.9 seconds late when it opened, so it may lag 2.9 before it is sent. It
  // hurries instead: 1 + 6 × 1.9 is 12.4, held at 4.
  expect([video.currentTime, video.playbackRate]).toEqual([10, 4]);
  video.playTo(11.95);
  sound.playTo(11.95);
  expect(video.playbackRate).toBe(1);
});

test('the picture’s own controls hold for the recorder that is heard beside it', () => {
  const { video, sound } = open(recorded);
  video.pause();
  expect(sound.paused).toBe(true);
  video.play();
  expect(sound.paused).toBe(false);
  // The page hears of a pause only after it has looked where the sound is.
  video.paused = true;
  // No `pause` event was told; the recorder's `timeupdate` alone makes the player look at the
  // picture's state.
  sound.playTo(10.1);
  expect(sound.paused).toBe(true);
  video.seeking = true;
  video.currentTime = 21;
  video.tell('seeking');
  // 21 lies inside the range from 20 to 23, so the recorder stays there.
  expect(sound.currentTime).toBe(21);
});
