import { createStore, type StoreApi } from 'zustand/vanilla';
import { clamp } from '../../ui/shared/clamp.ts';
import {
  editDuration,
  locateFilmTime,
  type StudioClip,
  type StudioEdit,
  sourceTime,
} from '../model/edit.ts';
import { createDeck, cueDeck, type Deck, emptyDeck, hasPicture, runDeck } from './deck.ts';
import { createFilmClock } from './film-clock.ts';
import type { Music } from './music.ts';
import type { Screen } from './screen.ts';
import type { Sources } from './sources.ts';

export interface PlayerState {
  playing: boolean;
  /** Seconds of the film, told about thirty times a second. */
  time: number;
  /** The picture has been on its way for a while. */
  waiting: boolean;
}

export interface Player {
  state: StoreApi<PlayerState>;
  /** Seconds of the film, as exact as they are known. */
  time(): number;
  play(): void;
  pause(): void;
  toggle(): void;
  seek(time: number): void;
  /** Plays and shows the film as it is now. */
  edited(edit: StudioEdit): void;
  /** The source has another address, or can be read again. */
  renew(file: string): void;
  /** Draws the picture of this time again. */
  show(): void;
  close(): void;
}

interface Parts {
  screen: Screen;
  sources: Sources;
  music: Music;
}

/** One is seen while the next clips wait in the others: a short clip is over before a file is open. */
const DECKS = 4;
const TOLD_EVERY_MS = 33;
const AT_END = 0.05;
const LAST_PICTURE = 0.001;
const PATIENCE_MS = 400;
/** Seconds from a video's start until its pictures move, a little less where it has no sound. */
const HEAD_START = 0.025;
const SAME_PLACE = 0.06;

/** A clip that goes on where the one before it ends, as after a split. */
const goesOn = (before: StudioClip | undefined, clip: StudioClip): boolean =>
  before?.file === clip.file &&
  before.speed === clip.speed &&
  Math.abs(sourceTime(before, before.dur) - clip.in) < LAST_PICTURE;

export const createPlayer = ({ screen, sources, music }: Parts): Player => {
  const state = createStore<PlayerState>(() => ({ playing: false, time: 0, waiting: false }));
  const clock = createFilmClock();
  let edit: StudioEdit = { clips: [], audio: [], volume: 1 };
  let filmLength = 0;
  let time = 0;
  let toldAt = 0;
  let frame = 0;
  let impatience: ReturnType<typeof setTimeout> | undefined;

  const isPlaying = () => state.getState().playing;

  const decks = Array.from({ length: DECKS }, () =>
    createDeck(
      () => show(),
      async ({ clipId }) => {
        const clip = edit.clips.find(({ id }) => id === clipId);
        show();
        if (clip) await sources.ensure(clip.file);
        show();
      },
    ),
  );

  const setWaiting = (isWaiting: boolean) => {
    if (!isWaiting) {
      clearTimeout(impatience);
      impatience = undefined;
      if (state.getState().waiting) state.setState({ waiting: false });
    }
    impatience ??= isWaiting
      ? setTimeout(() => state.setState({ waiting: true }), PATIENCE_MS)
      : undefined;
  };

  /** The deck that shows the clip at this moment, or soon will. */
  const takeDeck = (clip: StudioClip, at: number): Deck | null => {
    const footage = sources.get(clip.file);
    const own = decks.find(({ clipId }) => clipId === clip.id);
    // In the middle of its clip a video that runs is not exchanged.
    if (own && (own.footage === footage || (isPlaying() && !own.isBroken))) return own;
    if (!footage) return null;
    const isNear = ({ video }: Deck) => Math.abs(video.currentTime - at) < SAME_PLACE;
    const passing = decks.find((deck) => deck.footage === footage && isNear(deck));
    if (passing) return Object.assign(passing, { clipId: clip.id });
    const coming = new Set(comingClips(clip).map(({ id }) => id));
    const deck = decks.find(({ clipId }) => !clipId || !coming.has(clipId)) ?? (decks[0] as Deck);
    cueDeck(deck, { clipId: clip.id, footage, at });
    return deck;
  };

  const comingClips = (clip: StudioClip): StudioClip[] => {
    const next = edit.clips.indexOf(clip) + 1;
    return edit.clips
      .slice(next, next + DECKS - 1)
      .filter((coming, index) => !goesOn(edit.clips[next + index - 1], coming));
  };

  /** Has the next clips wait at their first pictures. */
  const prepare = (clip: StudioClip, own: Deck) => {
    const coming = comingClips(clip);
    const free = new Set(decks.filter((deck) => deck !== own));
    const missing: StudioClip[] = [];
    for (const next of coming) {
      const deck = [...free].find(
        ({ clipId, footage }) => clipId === next.id && footage === sources.get(next.file),
      );
      if (!deck) {
        missing.push(next);
        continue;
      }
      free.delete(deck);
      if (deck.video.paused && deck.wanted !== next.in)
        cueDeck(deck, { clipId: next.id, footage: deck.footage as never, at: next.in });
    }
    for (const next of missing) {
      const footage = sources.get(next.file);
      const [deck] = free;
      if (!deck || !footage) continue;
      free.delete(deck);
      cueDeck(deck, { clipId: next.id, footage, at: next.in });
    }
    for (const { video } of free) if (!video.paused) video.pause();
  };

  const show = (): void => {
    const place = locateFilmTime(edit, Math.min(time, filmLength - LAST_PICTURE));
    if (!place) {
      setWaiting(false);
      screen.clear();
      return;
    }
    const { clip, offset, index } = place;
    const at = sourceTime(clip, offset);
    const deck = takeDeck(clip, at);
    if (!deck) {
      setWaiting(true);
      return;
    }
    const isRunning = isPlaying() && clock.isRunning();
    if (isRunning) runDeck(deck, at, clip.speed);
    else if (deck.wanted !== at || !deck.video.paused)
      cueDeck(deck, { clipId: clip.id, footage: deck.footage as never, at });
    const isSeen = hasPicture(deck);
    if (isSeen) screen.draw(deck.video, deck.footage?.turned ?? 0);
    else if (deck.isBroken) screen.clear();
    setWaiting(!isSeen && !deck.isBroken);
    if (isSeen || isPlaying()) prepare(clip, deck);
    const next = edit.clips[index + 1];
    if (!isRunning || !next || clip.dur - offset > HEAD_START || goesOn(clip, next)) return;
    const starting = decks.find(({ clipId }) => clipId === next.id);
    if (starting && hasPicture(starting)) runDeck(starting, next.in, next.speed);
  };

  const tell = (now: number) => {
    toldAt = now;
    state.setState({ time });
  };

  const follow = () => music.follow({ time, playing: isPlaying(), filmLength });

  const stop = () => {
    cancelAnimationFrame(frame);
    state.setState({ playing: false, time });
    show();
    follow();
  };

  const tick = () => {
    const now = performance.now();
    time = clock.read(now, music.heard());
    if (time >= filmLength) {
      time = filmLength;
      return stop();
    }
    if (now - toldAt >= TOLD_EVERY_MS) tell(now);
    show();
    follow();
    frame = requestAnimationFrame(tick);
  };

  const moveTo = (wanted: number) => {
    time = clamp(wanted, 0, Math.max(0, filmLength - LAST_PICTURE));
    clock.set(time);
    tell(performance.now());
    show();
    follow();
  };

  const play = () => {
    if (filmLength === 0 || isPlaying()) return;
    state.setState({ playing: true });
    moveTo(time > filmLength - AT_END ? 0 : time);
    frame = requestAnimationFrame(tick);
  };
  const pause = () => {
    if (isPlaying()) stop();
  };

  // Out of sight no frames are drawn: the music would go on alone.
  const hide = () => document.hidden && pause();
  document.addEventListener('visibilitychange', hide);

  return {
    state,
    time: () => time,
    play,
    pause,
    toggle: () => (isPlaying() ? pause() : play()),
    seek: moveTo,
    show,
    edited: (changed) => {
      const { audio } = edit;
      edit = changed;
      filmLength = editDuration(changed);
      if (changed.audio !== audio) void music.load(changed.audio).then(follow);
      sources.prepare([...new Set(changed.clips.map(({ file }) => file))]);
      moveTo(time);
    },
    renew: (file) => {
      const ids = new Set(edit.clips.filter((clip) => clip.file === file).map(({ id }) => id));
      for (const deck of decks)
        if (deck.isBroken && deck.clipId && ids.has(deck.clipId)) emptyDeck(deck);
      if (!isPlaying()) show();
    },
    close: () => {
      pause();
      clearTimeout(impatience);
      document.removeEventListener('visibilitychange', hide);
      for (const deck of decks) emptyDeck(deck);
      music.close();
    },
  };
};
