import { musicFadeOut } from '../../common/films/film-end.ts';
import type { Song } from '../../common/films/songs.ts';
import type { StudioSong } from '../../common/projects/studio-edit.ts';
import { desktopBridge } from '../../ui/bridge.ts';
import { clamp } from '../../ui/shared/clamp.ts';
import { createRuns } from '../../ui/shared/latest-run.ts';
import { bedSong } from '../model/songs.ts';

/** The film's songs, mixed into one file that sounds as the project plays them. */
export interface Music {
  load(songs: StudioSong[]): Promise<void>;
  /** The songs are still being mixed. */
  isAwaited(): boolean;
  /** From 0 to 1. */
  setLevel(level: number): void;
  /** Brings the music to a time of the film. */
  follow(place: { time: number; playing: boolean; filmLength: number }): void;
  /** Seconds of the film, by what is heard; null while nothing is. */
  heard(): number | null;
}

/** Music that plays is moved only when it is further away: each jump is heard. */
const MOST_APART = 0.25;
const SAME_PLACE = 0.002;
const HAS_SOUND = 3;

const mix = async (songs: StudioSong[]): Promise<string | undefined> => {
  const bridge = desktopBridge();
  const paths = songs.map(({ file }) => file);
  const probed = songs.length > 0 ? await bridge?.probeDurations(paths) : undefined;
  const heard = songs
    .map((song) => bedSong(song, probed?.durationsByPath[song.file] ?? 0))
    .filter((song): song is Song => song !== null);
  const bed = heard.length > 0 ? await bridge?.buildVeloranMusicBed(heard) : undefined;
  return bed?.ok && bed.path ? bridge?.pathToFileUrl(bed.path) : undefined;
};

export const createMusic = (): Music => {
  const audio = new Audio();
  audio.preload = 'auto';
  const runs = createRuns();
  let level = 1;
  let isMixing = false;

  return {
    load: async (songs) => {
      const still = runs.begin();
      isMixing = true;
      const url = await mix(songs).catch(() => undefined);
      if (!still()) return;
      isMixing = false;
      if (url) audio.src = url;
    },
    isAwaited: () => isMixing,
    setLevel: (wanted) => {
      level = wanted;
    },
    follow: ({ time, playing, filmLength }) => {
      if (!audio.src) return;
      // Begun again at its end, it would play from its start.
      if (time >= filmLength || time >= audio.duration) {
        audio.pause();
        return;
      }
      audio.volume = level * clamp((filmLength - time) / musicFadeOut(filmLength), 0, 1);
      const isRunning = playing && !audio.paused;
      const apart = Math.abs(audio.currentTime - time);
      if (!audio.seeking && apart > (isRunning ? MOST_APART : SAME_PLACE)) audio.currentTime = time;
      if (!playing) audio.pause();
      else if (audio.paused) audio.play().catch(() => {});
    },
    heard: () =>
      audio.paused || audio.seeking || audio.readyState < HAS_SOUND ? null : audio.currentTime,
  };
};
