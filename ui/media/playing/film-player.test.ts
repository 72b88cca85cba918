/*
 * Two players share only the memory of who is heard: when the second reports that it plays, the
 * first one's media is paused, which reports back to its own store.
 */
import { expect, test } from 'vitest';
import { createFilmPlayer } from './film-player.ts';

test('a film that begins ends the one that plays', () => {
  const openFilm = () => {
    const media = { paused: true, currentTime: 0, play: async () => {}, pause: () => {} };
    const player = createFilmPlayer();
    const tell = (playing: boolean) => player.report({ current: 0, duration: 9, playing });
    player.attach({ ...media, pause: () => tell(false) });
    return { isPlaying: () => player.playback.getState().playing, tell };
  };
  const [intro, outro] = [openFilm(), openFilm()];
  intro.tell(true);
  outro.tell(true);
  expect([intro.isPlaying(), outro.isPlaying()]).toEqual([false, true]);
  // A film that runs reports again and again, and must not pause itself by it.
  outro.tell(true);
  expect(outro.isPlaying()).toBe(true);
});
