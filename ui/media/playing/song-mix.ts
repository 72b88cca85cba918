import type { Song } from '../../../common/films/songs.ts';
import type { HeardSong } from './model/music-clock.ts';
import { songFilmEnd } from './model/song-lengths.ts';
import {
  createVoice,
  fade,
  filmBeginBy,
  fitIn,
  isSpent,
  listen,
  releaseVoice,
  rest,
  setGoing,
  standAt,
  type Voice,
} from './song-voice.ts';

/** The songs' players, heard together as the film lays them; all times in seconds of the film. */
export interface SongMix {
  /** Players for these files, in place of those before. */
  open(files: Blob[]): HTMLAudioElement[];
  /** Lets go of the players; to open others then does not have to wait for the sound system. */
  clear(): void;
  /** Is heard from there on, as soon as all players that it takes have started. */
  play(songs: Song[], time: number): void;
  /** Rests, ready to be heard from there. */
  stand(songs: Song[], time: number): void;
  /** Keeps the songs in their places while they play; for each frame that is drawn. */
  keepUp(songs: Song[]): void;
  /** The songs' volumes or fades are others now. */
  fade(songs: Song[]): void;
  /** What is heard of each song at this moment. */
  heard(): HeardSong[];
  /** The song that the others are laid by: its place in the list. */
  leader(): number | null;
  close(): void;
}

/** A player takes a moment to start: it is set going so many seconds before its song is heard. */
const HEAD_START = 0.5;
/** A player that has to find its place anew aims so far ahead. */
const CATCH_UP = 0.25;
/** The film goes on so many seconds after its players have started: they are in place by then. */
const SOON = 0.02;
/** Nobody hears a smaller difference. */
const SAME = 0.001;

interface Part {
  song: Song;
  voice: Voice;
  index: number;
}

/** The song is heard at that time, or so soon afterwards that its player has to start. */
const isDue = ({ song, voice }: Part, time: number): boolean =>
  !voice.element.error && time > song.startTime - HEAD_START && time < songFilmEnd(song);

const momentAt = ({ trimStart, startTime }: Song, time: number): number =>
  trimStart + Math.max(0, time - startTime);

export const createSongMix = (): SongMix => {
  let context: AudioContext | null = null;
  let voices: Voice[] = [];
  let startsAt = 0;
  /** When the film began, by the context's clock; null while players are awaited. */
  let filmBegin: number | null = null;
  let leader: number | null = null;

  const partsOf = (songs: Song[]): Part[] =>
    songs.flatMap((song, index) => {
      const voice = voices[index];
      return voice ? { song, voice, index } : [];
    });

  const fadeAll = (parts: Part[]): void => {
    for (const { song, voice } of parts)
      if (filmBegin !== null && voice.isInPlace) fade(voice, song, filmBegin);
  };

  /** The film goes on once all of its players sound. */
  const begin = (parts: Part[], now: number): number | null => {
    const due = parts.filter((part) => isDue(part, startsAt));
    leader = due[0]?.index ?? null;
    const areReady = due.every(({ voice }) => voice.origin !== null || isSpent(voice));
    return areReady ? now + SOON - startsAt : null;
  };

  /** A player that stumbles makes the film wait, and with it the other songs. */
  const followLeader = (parts: Part[], begun: number, now: number): number => {
    const heard = parts.find(
      ({ song, voice }) => voice.isInPlace && !isSpent(voice) && song.startTime <= now - begun,
    );
    leader = heard?.index ?? null;
    const exact = heard ? filmBeginBy(heard.voice, heard.song) : begun;
    return Math.abs(exact - begun) < SAME ? begun : exact;
  };

  const release = (): void => {
    for (const voice of voices) releaseVoice(voice);
    voices = [];
  };

  return {
    open: (files) => {
      release();
      const own = context ?? new AudioContext();
      context = own;
      void own.suspend();
      voices = files.map((file) => createVoice(own, file));
      return voices.map(({ element }) => element);
    },

    play: (songs, time) => {
      filmBegin = null;
      startsAt = time;
      for (const part of partsOf(songs))
        if (isDue(part, time)) setGoing(part.voice, momentAt(part.song, time));
        else rest(part.voice);
      void context?.resume();
    },

    stand: (songs, time) => {
      for (const part of partsOf(songs))
        if (isDue(part, time)) standAt(part.voice, momentAt(part.song, time));
        else rest(part.voice);
      void context?.suspend();
    },

    keepUp: (songs) => {
      if (!context) return;
      const parts = partsOf(songs);
      for (const { voice } of parts) listen(voice);
      const now = context.currentTime;
      const begun = filmBegin;
      filmBegin = begun === null ? begin(parts, now) : followLeader(parts, begun, now);
      if (filmBegin === null) return;
      if (filmBegin !== begun) fadeAll(parts);
      const time = now - filmBegin;
      for (const part of parts) {
        const { song, voice } = part;
        if (!isDue(part, time)) rest(voice);
        else if (voice.from === null) setGoing(voice, momentAt(song, time + CATCH_UP));
        else if (voice.origin !== null && !fitIn(voice, song, filmBegin)) rest(voice);
      }
    },

    fade: (songs) => fadeAll(partsOf(songs)),

    heard: () =>
      voices.map(({ element, delay }) => ({
        currentTime: element.currentTime - delay.delayTime.value - (context?.outputLatency ?? 0),
        seeking: filmBegin === null || element.seeking,
        ended: element.ended,
      })),

    leader: () => leader,

    clear: release,

    close: () => {
      release();
      void context?.close();
      context = null;
    },
  };
};
