import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FileStamp } from '../../../common/bridge/media.ts';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { pause as pauseFor } from '../../shared/pause.ts';
import { isSameStamp, settledStamp, stampOf } from '../file-stamp.ts';
import { allFilesOnline } from '../files-online.ts';
import { watchOfflineFiles } from '../offline-files.ts';
import { hearAlone } from './hear-alone.ts';
import { advanceMusicClock, type MusicClock } from './model/music-clock.ts';
import { haveSameFiles } from './model/song-file.ts';
import { musicLength, songUsedLength } from './model/song-lengths.ts';
import { loadSongBlob } from './song-blob.ts';
import { createSongMix } from './song-mix.ts';
import { wakeSound } from './wake-sound.ts';

export interface PlayerState {
  playing: boolean;
  /** Nothing is heard yet: the songs are still read. */
  waiting: boolean;
  /** The playhead, as it is read and not as it moves: ten times a second are enough. */
  time: number;
  /** Why a song cannot be heard, and what to do. */
  trouble: string;
}

/** Plays songs together, as they lie on their timeline: each with its trims, its fades, its volume. */
export interface SongPlayer {
  state: StoreApi<PlayerState>;
  /** Plays these from now on; what sounds goes on. The same list again changes nothing. */
  take(songs: Song[]): void;
  toggle(): void;
  pause(): void;
  /** Goes on playing from there, or waits there. */
  seek(time: number): void;
  /** Hears of each movement of the playhead. */
  follow(move: (time: number) => void): () => void;
  /** Reads the songs anew if one was exported to its file since, and answers whether. */
  renew(): Promise<boolean>;
  /** Reads the songs' files, and lets go of them when the returned function is called. */
  open(): () => void;
}

const SHOWN_EVERY_MS = 100;
const AT_END = 0.03;
const placesOf = (songs: Song[]): string =>
  JSON.stringify(songs.map((song) => [song.startTime, song.trimStart, songUsedLength(song)]));

const unplayable = ({ name }: Song): string =>
  `“${name}” cannot be played. Choose it in another format: MP3, WAV or M4A.`;

/** Settles once the length of its song has been told, or there is none. */
const measured = (element: HTMLAudioElement): Promise<unknown> =>
  new Promise((resolve) => {
    for (const event of ['loadedmetadata', 'error'])
      element.addEventListener(event, resolve, { once: true });
  });

/** A song's length is known only when its file is open: `learnDuration` hears of it. */
export const createSongPlayer = (
  learnDuration: (path: string, duration: number) => void = () => {},
): SongPlayer => {
  const state = createStore<PlayerState>(() => ({
    ...{ playing: false, waiting: false, time: 0, trouble: '' },
  }));
  const followers = new Set<(time: number) => void>();
  const runs = createRuns();
  const mix = createSongMix();
  let songs: Song[] = [];
  let isOpen = false;
  /** The songs are read, and their lengths known. */
  let isReady = false;
  /** The songs' files, as they were read. */
  let stamps: (FileStamp | null)[] = [];
  let clock: MusicClock = { time: 0, wall: 0, driver: null };
  let frame = 0;
  let stopWaiting = () => {};
  let shownAt = 0;

  const show = (): void => {
    for (const move of followers) move(clock.time);
    if (clock.wall - shownAt < SHOWN_EVERY_MS) return;
    shownAt = clock.wall;
    state.setState({ time: clock.time });
  };

  const pause = (): void => {
    cancelAnimationFrame(frame);
    mix.stand(songs, clock.time);
    state.setState({ playing: false, waiting: false, time: clock.time });
  };

  const tick = (): void => {
    mix.keepUp(songs);
    const heard = { ...clock, driver: mix.leader() };
    clock = advanceMusicClock(heard, songs, mix.heard(), performance.now());
    const end = musicLength(songs);
    if (clock.time >= end) {
      clock = { ...clock, time: end };
      show();
      pause();
      return;
    }
    show();
    frame = requestAnimationFrame(tick);
  };

  const seek = (time: number): void => {
    const within = Math.min(musicLength(songs), Math.max(0, time));
    clock = { time: within, wall: performance.now(), driver: null };
    shownAt = 0;
    show();
    mix[state.getState().playing ? 'play' : 'stand'](songs, within);
  };

  const start = (): void => {
    seek(clock.time >= musicLength(songs) - AT_END ? 0 : clock.time);
    frame = requestAnimationFrame(tick);
  };

  const play = (): void => {
    if (songs.length === 0) return;
    hearAlone(pause);
    // Songs that could not be read may be there again.
    if (!isReady && state.getState().trouble) void load();
    state.setState({ playing: true, waiting: !isReady });
    if (isReady) start();
  };

  const listenTo = (element: HTMLAudioElement, song: Song): void => {
    element.addEventListener('durationchange', () => {
      if (Number.isFinite(element.duration)) learnDuration(song.path, element.duration);
    });
    element.addEventListener('error', () => {
      if (element.hasAttribute('src')) state.setState({ trouble: unplayable(song) });
    });
  };

  const release = (): void => {
    runs.drop();
    isReady = false;
    stopWaiting();
    pause();
    mix.clear();
  };

  const load = async (): Promise<void> => {
    release();
    const still = runs.begin();
    state.setState({ trouble: '' });
    const wanted = songs;
    const isAwake = wakeSound();
    let unread: Song | undefined;
    const found = await Promise.all(wanted.map(({ path }) => stampOf(path)));
    if (!still()) return;
    stamps = found;
    const read = async (path: string) => (await desktopBridge()?.readAudioFile(path)) ?? null;
    try {
      const blobs = await Promise.all(
        wanted.map((song) =>
          loadSongBlob(song, read).catch((error) => {
            unread ??= song;
            throw error;
          }),
        ),
      );
      await isAwake;
      // To take the files in and to open their players at once would hold up the page.
      await pauseFor(0);
      if (!still() || wanted.length === 0) return;
      const players = mix.open(blobs);
      players.forEach((element, index) => {
        listenTo(element, wanted[index] as Song);
      });
      await Promise.all(players.map(measured));
      if (!still()) return;
      isReady = true;
      state.setState({ waiting: false });
      if (state.getState().playing) start();
    } catch {
      const isThere =
        unread && (await allFilesOnline([unread.path], desktopBridge()?.checkFilesExist));
      if (!still()) return;
      pause();
      if (unread && isThere) return state.setState({ trouble: unplayable(unread) });
      state.setState({ trouble: 'Could not load this song. Check that its drive is connected.' });
      stopWaiting = watchOfflineFiles(
        () => wanted.map(({ path }) => path),
        (away) => away.size === 0 && void load(),
      );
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
    take: (next) => {
      const before = songs;
      songs = next;
      if (next === before || !isOpen) return;
      if (!haveSameFiles(next, before)) void load();
      if (placesOf(next) !== placesOf(before)) seek(clock.time);
      else mix.fade(next);
    },
    renew: async () => {
      const known = stamps;
      const looks = songs.map(async ({ path }, index) => {
        const [was, now] = [known[index], await stampOf(path)];
        return was && now && !isSameStamp(was, now) && (await settledStamp(path, now)) !== null;
      });
      const isNews = (await Promise.all(looks)).some(Boolean);
      if (!isNews || !isOpen || stamps !== known) return false;
      void load();
      return true;
    },
    open: () => {
      isOpen = true;
      void load();
      // A page out of sight draws no frames: its songs would neither fade nor end.
      const hide = () => document.hidden && pause();
      document.addEventListener('visibilitychange', hide);
      return () => {
        isOpen = false;
        document.removeEventListener('visibilitychange', hide);
        release();
        mix.close();
      };
    },
  };
};
