/*
 * Plays three files of 10 seconds through a real player and a fake video, and compares the video's
 * src with the time and state in the player's store. The fake sends its events synchronously, so
 * the store can be read right after a step.
 */
import { expect, test } from 'vitest';
import { createFilmFiles } from './film-files.ts';
import { createFilmPlayer } from './film-player.ts';

/** A video that opens a file as soon as it is asked to, and tells what it does. */
const fakeVideo = () => {
  const video = Object.assign(new EventTarget(), {
    ...{ src: '', currentTime: 0, duration: 10, paused: true, ended: false },
    play: async () => {
      Object.assign(video, { paused: false, ended: false });
      video.dispatchEvent(new Event('play'));
    },
    pause: () => {
      video.paused = true;
      video.dispatchEvent(new Event('pause'));
    },
  });
  return {
    video: video as unknown as HTMLVideoElement,
    // A newly opened file stands paused at 0; where it goes from there is up to the listener for
    // loadedmetadata.
    opened: () => {
      Object.assign(video, { currentTime: 0, paused: true, ended: false });
      video.dispatchEvent(new Event('loadedmetadata'));
    },
    playOn: (time: number) => {
      video.currentTime = time;
      video.dispatchEvent(new Event('timeupdate'));
      if (time < video.duration) return;
      // In a browser too, pause comes before ended: the first must not be reported as a stop while
      // another file follows.
      Object.assign(video, { paused: true, ended: true });
      for (const event of ['pause', 'ended']) video.dispatchEvent(new Event(event));
    },
  };
};

test('three files play one after another on one clock, and after the end from the first', () => {
  const player = createFilmPlayer();
  const film = createFilmFiles(player);
  const { video, opened, playOn } = fakeVideo();
  const told = () => {
    const { current, playing } = player.playback.getState();
    return [video.src, current, playing];
  };
  film.attach(video);
  film.take(
    ['a', 'b', 'c'].map((url) => ({ url, duration: 10 })),
    30,
  );
  opened();
  expect(told()).toEqual(['a', 0, false]);
  player.toggle();
  playOn(10);
  // Between two files it goes on playing.
  expect(told()).toEqual(['b', 10, true]);
  opened();
  playOn(4);
  expect(told()).toEqual(['b', 14, true]);
  // 26 lies 6 seconds into the third file, which starts at 20. The time is right before that file
  // is open, because the place it is heading for counts.
  player.seek(26);
  expect(player.time()).toBe(26);
  opened();
  expect(told()).toEqual(['c', 26, true]);
  playOn(10);
  expect(told()).toEqual(['c', 30, false]);
  player.toggle();
  opened();
  expect(told()).toEqual(['a', 0, true]);
});
