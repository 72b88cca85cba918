import { createStore, type StoreApi } from 'zustand/vanilla';
import { hearAlone } from './hear-alone.ts';

export interface Playback {
  /** Seconds. */
  current: number;
  duration: number;
  playing: boolean;
}

/** What a film is played by: a media element, or several files as one. */
export type Playable = Pick<HTMLMediaElement, 'paused' | 'currentTime' | 'play' | 'pause'>;

const STOPPED: Playback = { current: 0, duration: 0, playing: false };

/** Plays what is shown, whatever that is now, and tells how far it is. */
export interface FilmPlayer {
  playback: StoreApi<Playback>;
  /** What plays from now on; null when it goes away. */
  attach(media: Playable | null): void;
  report(playback: Playback): void;
  /** False while there is nothing that could play. */
  toggle(): boolean;
  pause(): void;
  /** Of the film, right now. */
  time(): number;
  seek(seconds: number): void;
}

export const createFilmPlayer = (): FilmPlayer => {
  const playback = createStore<Playback>(() => STOPPED);
  let media: Playable | null = null;
  let last: Playable | null = null;
  const pause = (): void => media?.pause();
  return {
    playback,
    attach: (next) => {
      // Out of sight it would play on.
      media?.pause();
      media = next;
      if (next === null) return playback.setState({ playing: false });
      // A player that comes back is where it was.
      if (next !== last) playback.setState(STOPPED, true);
      last = next;
    },
    report: (now) => {
      if (now.playing && !playback.getState().playing) hearAlone(pause);
      playback.setState(now, true);
    },
    toggle: () => {
      // A film that cannot be played yet says so itself.
      if (media?.paused) media.play().catch(() => {});
      else media?.pause();
      return media !== null;
    },
    pause,
    time: () => media?.currentTime ?? 0,
    seek: (seconds) => {
      if (media) media.currentTime = seconds;
    },
  };
};
