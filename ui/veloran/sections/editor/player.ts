import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Song } from '../../../../common/films/songs.ts';
import { desktopBridge } from '../../../bridge.ts';
import { hearAlone } from '../../../media/playing/hear-alone.ts';
import { isSameFile } from '../../../media/playing/model/song-file.ts';
import { songGainAt } from '../../../media/playing/model/song-gain.ts';
import { forgetSongBlob, loadSongBlob } from '../../../media/playing/song-blob.ts';
import { createRuns } from '../../../shared/latest-run.ts';
import type { EditorView } from './state.ts';

export interface PlayerState {
  /** Seconds of the film's music. */
  playhead: number;
  playing: boolean;
  /** Where the song can be played from; empty while there is none. */
  source: string;
  error: string;
}

/** Plays the first song, faded as the film fades it. */
export interface Player {
  state: StoreApi<PlayerState>;
  /** Answers how to let go of it. */
  attach(audio: HTMLAudioElement): () => void;
  toggle(): void;
  pause(): void;
  seek(time: number): void;
  /** Reads the song, also again; an error stays until it can be played. What plays goes on. */
  load(): Promise<void>;
  /** The music is another one, or there will be none. */
  drop(): void;
}

const AT_END = 0.05;

const readAudio = async (path: string) => (await desktopBridge()?.readAudioFile(path)) ?? null;

export const createPlayer = (view: EditorView): Player => {
  const state = createStore<PlayerState>(() => ({
    playhead: 0,
    playing: false,
    source: '',
    error: '',
  }));
  const runs = createRuns();
  let audio: HTMLAudioElement | null = null;
  let frame = 0;
  /** Where the player is to go once it has got to where it is going. */
  let nextSeek: number | null = null;
  /** What the source holds: the next song may still be on its way. */
  let loaded: Song | undefined;

  const given = () => view.state.getState().given.songs[0];
  /** Its trims and fades may have changed since it was loaded. */
  const song = () => (loaded && !isSameFile(loaded, given()) ? loaded : given());
  const trimStart = (): number => song()?.trimStart ?? 0;

  const applyGain = (time: number): void => {
    const playing = song();
    if (audio && playing) audio.volume = songGainAt({ ...playing, startTime: 0 }, time);
  };

  const stop = (): void => {
    cancelAnimationFrame(frame);
    frame = 0;
    if (state.getState().playing) state.setState({ playing: false });
  };

  const pause = (): void => {
    audio?.pause();
    stop();
  };

  const follow = (): void => {
    if (!audio) return;
    if (audio.seeking) {
      frame = requestAnimationFrame(follow);
      return;
    }
    const { length } = view.timeline();
    const time = audio.currentTime - trimStart();
    state.setState({ playhead: Math.min(length, Math.max(0, time)) });
    if (time >= length) {
      pause();
      return;
    }
    applyGain(time);
    frame = requestAnimationFrame(follow);
  };

  /** Seeks follow each other: each holds the page up for a moment. */
  const seekOn = (): void => {
    if (!audio || audio.seeking || nextSeek === null) return;
    const time = nextSeek;
    nextSeek = null;
    audio.currentTime = trimStart() + time;
  };

  const place = (time: number): void => {
    state.setState({ playhead: time });
    nextSeek = time;
    seekOn();
  };

  const play = async (): Promise<void> => {
    const { source, playhead } = state.getState();
    const { visible = true, disabled = false } = view.state.getState().given;
    if (!audio || !source || !visible || disabled) return;
    hearAlone(pause);
    const start = playhead > view.timeline().length - AT_END ? 0 : playhead;
    place(start);
    applyGain(start);
    state.setState({ playing: true, error: '' });
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(follow);
    try {
      await audio.play();
    } catch (error) {
      if ((error as Error).name === 'AbortError') return;
      stop();
      state.setState({ error: 'Could not play this song. Please try again.' });
    }
  };

  const release = (): void => {
    const { source } = state.getState();
    if (source) URL.revokeObjectURL(source);
  };

  return {
    state,
    pause,
    seek: place,
    toggle: () => {
      if (state.getState().playing) pause();
      else void play();
    },

    attach: (element) => {
      audio = element;
      const fail = () => {
        if (!state.getState().source) return;
        pause();
        const unreadable = song();
        if (unreadable) forgetSongBlob(unreadable);
        state.setState({ error: 'Could not read this song. Please select it again.' });
      };
      const listening = new AbortController();
      element.addEventListener('ended', stop, listening);
      element.addEventListener('seeked', seekOn, listening);
      element.addEventListener('error', fail, listening);
      const start = () => {
        state.setState({ error: '' });
        if (state.getState().playing) void play();
      };
      element.addEventListener('loadedmetadata', start, listening);
      return () => {
        pause();
        listening.abort();
        audio = null;
      };
    },

    load: async () => {
      const wanted = given();
      const still = runs.begin();
      if (!wanted?.path) return;
      try {
        const blob = await loadSongBlob(wanted, readAudio);
        if (!still()) return;
        audio?.pause();
        cancelAnimationFrame(frame);
        release();
        loaded = wanted;
        state.setState({ source: URL.createObjectURL(blob) });
      } catch {
        if (!still()) return;
        state.setState({ error: 'Could not load this song. Please select it again.' });
      }
    },

    drop: () => {
      runs.drop();
      pause();
      release();
      loaded = undefined;
      state.setState({ playhead: 0, source: '', error: '' });
    },
  };
};
