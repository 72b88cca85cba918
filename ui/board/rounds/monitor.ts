import { createStore, type StoreApi } from 'zustand/vanilla';

export interface Playback {
  /** Seconds. */
  current: number;
  duration: number;
  playing: boolean;
}

const STOPPED: Playback = { current: 0, duration: 0, playing: false };

/** Plays the round that is shown. */
export interface Monitor {
  playback: StoreApi<Playback>;
  /** The element that plays from now on; null when it goes away. */
  attach(video: HTMLVideoElement | null): void;
  report(playback: Playback): void;
  toggle(): void;
  pause(): void;
  /** Of the film, right now. */
  time(): number;
  seek(seconds: number): void;
}

export const createMonitor = (): Monitor => {
  const playback = createStore<Playback>(() => STOPPED);
  let video: HTMLVideoElement | null = null;
  return {
    playback,
    attach: (element) => {
      video = element;
      playback.setState(STOPPED, true);
    },
    report: (now) => playback.setState(now, true),
    toggle: () => {
      // A film that cannot be played yet says so itself.
      if (video?.paused) video.play().catch(() => {});
      else video?.pause();
    },
    pause: () => video?.pause(),
    time: () => video?.currentTime ?? 0,
    seek: (seconds) => {
      if (video) video.currentTime = seconds;
    },
  };
};
