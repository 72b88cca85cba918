import { createStore, type StoreApi } from 'zustand/vanilla';

export interface Playback {
  /** Seconds. */
  current: number;
  duration: number;
  playing: boolean;
}

const STOPPED: Playback = { current: 0, duration: 0, playing: false };

/** Plays what is shown: a round, or the film as it would be rendered now. */
export interface Monitor {
  playback: StoreApi<Playback>;
  /** The element that plays from now on; null when it goes away. */
  attach(media: HTMLMediaElement | null): void;
  report(playback: Playback): void;
  toggle(): void;
  pause(): void;
  /** Of the film, right now. */
  time(): number;
  seek(seconds: number): void;
}

export const createMonitor = (): Monitor => {
  const playback = createStore<Playback>(() => STOPPED);
  let media: HTMLMediaElement | null = null;
  let last: HTMLMediaElement | null = null;
  return {
    playback,
    attach: (element) => {
      // Out of sight it would play on.
      media?.pause();
      media = element;
      if (element === null) return playback.setState({ playing: false });
      // One that comes back is where it was.
      if (element !== last) playback.setState(STOPPED, true);
      last = element;
    },
    report: (now) => playback.setState(now, true),
    toggle: () => {
      // A film that cannot be played yet says so itself.
      if (media?.paused) media.play().catch(() => {});
      else media?.pause();
    },
    pause: () => media?.pause(),
    time: () => media?.currentTime ?? 0,
    seek: (seconds) => {
      if (media) media.currentTime = seconds;
    },
  };
};
