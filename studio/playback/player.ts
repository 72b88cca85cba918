/*
 * Plays a film by keeping one moment of it, `time`, and passing it to the pictures, the music and
 * the store. While it plays, each animation frame reads the clock, which is given what the music
 * reports as heard, then draws and lets the music follow. A seek sets the clock too, and an edit
 * ends in a seek. Whether it plays is kept in the store alone, and is set there before drawing and
 * following, as both read it.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { createPictures } from '../../ui/media/playing/cuts/pictures.ts';
import type { Screen } from '../../ui/media/playing/cuts/screen.ts';
import type { Sources } from '../../ui/media/playing/cuts/sources.ts';
import { clamp } from '../../ui/shared/clamp.ts';
import { editDuration, locateFilmTime, type StudioEdit } from '../model/edit.ts';
import { frameStart, inFrames } from '../model/film-frames.ts';
import { createFilmClock } from './film-clock.ts';
import type { Music } from './music.ts';

export interface PlayerState {
  playing: boolean;
  /** Seconds of the film, told about thirty times a second. */
  time: number;
  /** The picture or the music has been on its way for a while. */
  waiting: boolean;
}

export interface Player {
  state: StoreApi<PlayerState>;
  /** Seconds of the film, as exact as they are known. */
  time(): number;
  pause(): void;
  toggle(): void;
  seek(time: number): void;
  /** Plays and shows the film as it is now. */
  edited(edit: StudioEdit): void;
  /** Draws the picture of this time again. */
  show(): void;
  /** The source has another address, or can be read again. */
  renew(file: string): void;
  /** Songs can be read again. */
  renewMusic(): void;
}

interface Parts {
  screen: Screen;
  sources: Sources;
  music: Music;
}

const TOLD_EVERY_MS = 33;
const AT_END = 0.05;
const LAST_PICTURE = 0.001;
const PATIENCE_MS = 400;

export const createPlayer = ({ screen, sources, music }: Parts): Player => {
  const state = createStore<PlayerState>(() => ({ playing: false, time: 0, waiting: false }));
  const clock = createFilmClock();
  // Wrapped in a function because `show` is declared further down: naming it here directly would
  // throw.
  const pictures = createPictures({ screen, sources, onArrival: () => show() });
  let edit: StudioEdit = { clips: [], audio: [], volume: 1 };
  let filmLength = 0;
  let time = 0;
  let toldAt = 0;
  let frame = 0;
  let impatience: ReturnType<typeof setTimeout> | undefined;

  const isPlaying = () => state.getState().playing;

  const tellWaiting = (isWaiting: boolean) => {
    if (isWaiting) {
      // Only the first late call starts the timer: with calls at 0, 16 and 33 ms it still fires at
      // 400. Started anew by each frame, it would not fire while they go on.
      impatience ??= setTimeout(() => state.setState({ waiting: true }), PATIENCE_MS);
      return;
    }
    clearTimeout(impatience);
    impatience = undefined;
    if (state.getState().waiting) state.setState({ waiting: false });
  };

  const show = () => {
    const isRunning = isPlaying() && clock.isRunning();
    // When the film has ended, `time` equals its length, so a moment just before is looked up:
    // 9.999 for a film of 10 s.
    const seen = Math.min(time, filmLength - LAST_PICTURE);
    const place = locateFilmTime(edit, isRunning ? seen : frameStart(seen));
    const isShown = pictures.show(edit.clips, place, isRunning);
    tellWaiting(!isShown || music.isAwaited());
  };

  const follow = () => music.follow({ time, playing: isPlaying(), filmLength });

  const loadMusic = (songs: StudioEdit['audio']) =>
    void music.load(songs).then(() => {
      follow();
      show();
    });

  const stop = () => {
    cancelAnimationFrame(frame);
    // Playing goes off first, so that `show` takes the picture as resting and `follow` tells the
    // music to stop.
    state.setState({ playing: false, time });
    show();
    follow();
  };

  const tick = () => {
    const now = performance.now();
    time = clock.read(now, music.heard());
    if (time >= filmLength) {
      time = filmLength;
      stop();
      return;
    }
    // At 60 frames a second 16.7 ms is too early and 33.3 ms is enough, so every second frame
    // tells the time.
    if (now - toldAt >= TOLD_EVERY_MS) {
      toldAt = now;
      state.setState({ time });
    }
    show();
    follow();
    frame = requestAnimationFrame(tick);
  };

  const seek = (wanted: number) => {
    time = clamp(wanted, 0, Math.max(0, filmLength - LAST_PICTURE));
    clock.set(time);
    state.setState({ time });
    show();
    follow();
  };

  const pause = () => {
    if (isPlaying()) stop();
  };

  const play = () => {
    if (filmLength === 0) return;
    state.setState({ playing: true });
    // Within the last 0.05 s it starts over: in a film of 10 s, 9.96 goes to 0 while 9.9 plays on.
    seek(time > filmLength - AT_END ? 0 : time);
    frame = requestAnimationFrame(tick);
  };

  // Out of sight no frames are drawn: the music would go on alone.
  document.addEventListener('visibilitychange', () => document.hidden && pause());

  return {
    state,
    time: () => time,
    pause,
    toggle: () => (isPlaying() ? pause() : play()),
    seek,
    show,
    edited: (changed) => {
      // The files and the songs are compared with the edit from before, so both steps must come
      // ahead of its replacement.
      const known = new Set(edit.clips.map(({ file }) => file));
      const added = changed.clips.filter(({ file }) => !known.has(file));
      sources.prepare(added.map(({ file }) => file));
      if (changed.audio !== edit.audio) loadMusic(changed.audio);
      edit = inFrames(changed);
      filmLength = editDuration(edit);
      // Brings the time back inside the film: at 8 s of a film cut down to 6 s it becomes 5.999.
      // In an emptied film it becomes 0, and the next tick stops the playing.
      seek(time);
    },
    renew: (file) => {
      sources.prepare([file]);
      pictures.renew(file);
    },
    renewMusic: () => loadMusic(edit.audio),
  };
};
