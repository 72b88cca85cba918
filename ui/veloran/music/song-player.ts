import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { FilmStore } from '../flow/saving.ts';
import { songGainAt } from '../model/song-gain.ts';
import { musicLength, songUsedLength } from '../model/song-lengths.ts';
import { haveSameFiles } from '../model/song-list.ts';
import { advanceMusicClock, type MusicClock } from './music-clock.ts';
import { loadSongBlob } from './song-blob.ts';

export interface PlayerState {
  playing: boolean;
  /** The playhead, as it is read and not as it moves: ten times a second are enough. */
  time: number;
  /** Why a song cannot be heard, and what to do. */
  trouble: string;
}

/** Plays the songs together, as the film will. */
export interface SongPlayer {
  state: StoreApi<PlayerState>;
  toggle(): void;
  pause(): void;
  /** Goes on playing from there, or waits there. */
  seek(time: number): void;
  /** Hears of each movement of the playhead. */
  follow(move: (time: number) => void): () => void;
  open(): () => void;
}

const SHOWN_EVERY_MS = 100;
const AT_END = 0.03;
/** A player takes a moment to start: it is set going so many seconds before its song is heard. */
const HEAD_START = 0.6;
/** As slow as browsers play: as good as standing, and silent. */
const WAITING_RATE = 0.0625;
/** From that to the usual speed it takes about as long. */
const WAKING = 0.07;
/** A volume is heard so many seconds after it was set, once the sound before it has left the machine. */
const HEARD_LATER = 0.06;
/** Farther off than this it jumps to its place; nearer, it hurries or waits for the others. */
const FAR_OFF = 0.3;

interface Voice {
  element: HTMLAudioElement;
  url: string;
  phase: 'silent' | 'waiting' | 'heard';
  /** For so many frames it has sounded where the film is. */
  inStep: number;
}

const place = (element: HTMLAudioElement, time: number): void => {
  if (Math.abs(element.currentTime - time) > 0.001) element.currentTime = time;
};

const start = ({ element }: Voice, rate: number): void => {
  element.playbackRate = rate;
  // At its end it would begin again. It is refused when it is paused at once.
  if (element.paused && !element.ended) element.play().catch(() => {});
};

const silence = (voice: Voice): void => {
  voice.element.pause();
  voice.phase = 'silent';
};

/** Nobody hears two songs this far apart. */
const IN_STEP = 0.003;
/** The clock follows a song that has been in step for so many frames. */
const STEADY = 10;

/** The speed at which a song catches up that is so many seconds behind: the louder, the gentler. */
const catchUpRate = (behind: number, gain: number): number => {
  if (Math.abs(behind) < IN_STEP) return 1;
  const most = Math.min(0.9, 0.02 / Math.max(0.02, gain ** 2));
  return 1 + Math.min(most, Math.max(-most, 4 * behind));
};

const placesOf = (songs: Song[]): string =>
  JSON.stringify(songs.map((song) => [song.startTime, song.trimStart, songUsedLength(song)]));

export const createSongPlayer = (
  film: FilmStore,
  learnDuration: (path: string, duration: number) => void,
): SongPlayer => {
  const state = createStore<PlayerState>(() => ({ playing: false, time: 0, trouble: '' }));
  const followers = new Set<(time: number) => void>();
  const runs = createRuns();
  let voices: Voice[] = [];
  let clock: MusicClock = { time: 0, wall: 0, driver: null };
  let frame = 0;
  let shownAt = 0;

  const songs = (): Song[] => film.getState().songs;

  const show = (now = Number.POSITIVE_INFINITY): void => {
    for (const move of followers) move(clock.time);
    if (now - shownAt < SHOWN_EVERY_MS) return;
    shownAt = Number.isFinite(now) ? now : 0;
    state.setState({ time: clock.time });
  };

  /** Plays a song where the film is; answers whether the clock may follow it. */
  const keepUp = (
    voice: Voice,
    source: number,
    { jump, leads }: { jump: boolean; leads: boolean },
  ) => {
    const { element, phase } = voice;
    const behind = source - element.currentTime;
    const isNear = Math.abs(behind) < IN_STEP;
    // A jump starts the clock anew; a song that joins in has to find the others first.
    if (jump) voice.inStep = STEADY;
    else if (phase !== 'heard') voice.inStep = 0;
    else if (voice.inStep < STEADY) voice.inStep = isNear ? voice.inStep + 1 : 0;
    const isSteady = voice.inStep === STEADY;
    const isLeading = leads && isSteady;
    const isMoving = !element.seeking && !element.ended;
    const isLost = !isLeading && isMoving && Math.abs(behind) > FAR_OFF;
    if (jump || phase === 'silent' || isLost) place(element, source);
    start(voice, isLeading ? 1 : catchUpRate(behind, element.volume));
    voice.phase = 'heard';
    return isSteady;
  };

  /** Brings each song's player to where the film is. */
  const sync = ({ play, jump = false }: { play: boolean; jump?: boolean }): void => {
    let driver: number | null = null;
    songs().forEach((song, index) => {
      const voice = voices[index];
      if (!voice || voice.element.error) return;
      const { element } = voice;
      const since = clock.time - song.startTime;
      const isOn = since >= 0 && since < songUsedLength(song);
      const isNext = since < 0 && since > -HEAD_START && songUsedLength(song) > 0;
      element.volume = songGainAt(song, clock.time + HEARD_LATER);
      if (!play || !(isOn || isNext)) {
        silence(voice);
        if (isOn) place(element, song.trimStart + since);
      } else if (isNext) {
        if (voice.phase !== 'waiting') place(element, song.trimStart);
        start(voice, since > -WAKING ? 1 : WAITING_RATE);
        voice.phase = 'waiting';
      } else if (keepUp(voice, song.trimStart + since, { jump, leads: driver === null }))
        driver ??= index;
    });
    clock = { ...clock, driver };
  };

  const pause = (): void => {
    cancelAnimationFrame(frame);
    for (const voice of voices) silence(voice);
    state.setState({ playing: false, time: clock.time });
  };

  const tick = (): void => {
    const now = performance.now();
    const heard = voices.map(({ element }) => element);
    clock = advanceMusicClock(clock, songs(), heard, now);
    const end = musicLength(songs());
    if (clock.time >= end) {
      clock = { ...clock, time: end };
      show();
      pause();
      return;
    }
    show(now);
    sync({ play: true });
    frame = requestAnimationFrame(tick);
  };

  const seek = (time: number): void => {
    const within = Math.min(musicLength(songs()), Math.max(0, time));
    clock = { time: within, wall: performance.now(), driver: null };
    show();
    sync({ play: state.getState().playing, jump: true });
  };

  const play = (): void => {
    if (songs().length === 0) return;
    state.setState({ playing: true });
    seek(clock.time >= musicLength(songs()) - AT_END ? 0 : clock.time);
    frame = requestAnimationFrame(tick);
  };

  const release = (): void => {
    runs.drop();
    pause();
    for (const { element, url } of voices) {
      element.removeAttribute('src');
      element.load();
      URL.revokeObjectURL(url);
    }
    voices = [];
  };

  const createVoice = (blob: Blob, { path, name }: Song): Voice => {
    const url = URL.createObjectURL(blob);
    const element = new Audio();
    element.preload = 'metadata';
    // Its pitch hardly changes while it catches up, but keeping it would make it stumble.
    element.preservesPitch = false;
    element.addEventListener('durationchange', () => {
      if (Number.isFinite(element.duration)) learnDuration(path, element.duration);
    });
    element.addEventListener('error', () => {
      if (!element.hasAttribute('src')) return;
      state.setState({
        trouble: `“${name}” cannot be played. Choose it in another format: MP3, WAV or M4A.`,
      });
    });
    element.src = url;
    return { element, url, phase: 'silent', inStep: 0 };
  };

  const load = async (): Promise<void> => {
    release();
    const still = runs.begin();
    state.setState({ trouble: '' });
    const wanted = songs();
    const read = async (path: string) => (await desktopBridge()?.readAudioFile(path)) ?? null;
    try {
      const blobs = await Promise.all(wanted.map((song) => loadSongBlob(song, read)));
      if (still()) voices = blobs.map((blob, index) => createVoice(blob, wanted[index] as Song));
    } catch {
      const trouble = 'Could not load this song. Check that its drive is connected.';
      if (still()) state.setState({ trouble });
    }
  };

  return {
    state,
    pause,
    seek,
    toggle: () => (state.getState().playing ? pause() : play()),
    follow: (move) => {
      followers.add(move);
      move(clock.time);
      return () => followers.delete(move);
    },
    open: () => {
      void load();
      const stop = film.subscribe((now, before) => {
        if (now.songs === before.songs) return;
        if (!haveSameFiles(now.songs, before.songs)) void load();
        if (placesOf(now.songs) !== placesOf(before.songs)) seek(clock.time);
      });
      // A page out of sight draws no frames: its songs would neither fade nor end.
      const hide = () => document.hidden && pause();
      document.addEventListener('visibilitychange', hide);
      return () => {
        stop();
        document.removeEventListener('visibilitychange', hide);
        release();
      };
    },
  };
};
