import type { StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import type { MusicBed, Song } from '../../common/films/songs.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { desktopBridge } from '../bridge.ts';
import { musicLength, musicSignature, songFilmEnd } from '../media/playing/model/song-lengths.ts';
import type { FilmStore } from './saving.ts';

const PAUSE_MS = 450;
const SHORTEST_SONG = 0.5;
/** Enough for the sections' editor at any zoom. */
const WAVEFORM_POINTS = 262_144;

/** The bed while it sounds like the songs of the film. */
export const currentBed = ({ musicBed, songs }: FlowState): MusicBed | null =>
  musicBed?.path && musicBed.signature === musicSignature(songs) ? musicBed : null;

/** What plays in the film: one file where there is a bed, else the songs themselves. */
export const filmSongs = (film: FlowState): Song[] => {
  const bed = currentBed(film);
  return bed ? [bed] : film.songs;
};

const canMix = (songs: Song[]): boolean =>
  songs.length > 0 &&
  songs.every((song) => song.path && song.duration > 0 && songFilmEnd(song) >= SHORTEST_SONG);

/** A film may have come from another computer, without its bed. */
const isThere = async ({ path }: MusicBed): Promise<boolean> => {
  try {
    return (await desktopBridge()?.checkFilesExist([path]))?.[0] !== false;
  } catch {
    return true;
  }
};

export type BedStatus = 'idle' | 'building' | 'done' | 'error';

export interface Bed {
  /** Of the songs as they are when it is there: they may change while it is mixed. Null without music. */
  build(): Promise<MusicBed | null>;
  /** The songs changed. */
  drop(): void;
  /** Builds the bed a moment after the songs' last change. */
  follow(): () => void;
}

/** Mixes the songs into one file, as the film will play them. */
export const createMusicBed = (film: FilmStore, state: StoreApi<{ bed: BedStatus }>): Bed => {
  /** Who asks for the same songs meanwhile gets the same bed. */
  const mixes = createSingleFlight<MusicBed | null>();

  const mix = async (songs: Song[], signature: string): Promise<MusicBed | null> => {
    const bridge = desktopBridge();
    if (!bridge || !canMix(songs)) return null;
    const isWanted = () => musicSignature(film.getState().songs) === signature;
    state.setState({ bed: 'building' });
    try {
      const mixed = await bridge.buildVeloranMusicBed(songs);
      if (!isWanted()) return null;
      if (!mixed.ok || !mixed.path) throw new Error(mixed.error || 'Music bed failed');
      const duration = mixed.duration || musicLength(songs);
      const musicBed: MusicBed = {
        path: mixed.path,
        name: 'Tovix music bed.wav',
        duration,
        trimStart: 0,
        trimEnd: duration,
        startTime: 0,
        fadeIn: 0,
        fadeOut: 0,
        signature,
      };
      film.setState({ musicBed });
      state.setState({ bed: 'done' });
      bridge.audioWaveform(mixed.path, WAVEFORM_POINTS).catch(() => {});
      return musicBed;
    } catch (error) {
      if (!isWanted()) return null;
      console.error('[veloran] music bed failed', error);
      state.setState({ bed: 'error' });
      throw error;
    }
  };

  /** Null when the songs changed before they were mixed, and without music. */
  const buildOnce = (): Promise<MusicBed | null> => {
    const { songs } = film.getState();
    const known = currentBed(film.getState());
    const signature = musicSignature(songs);
    return mixes.run(signature, async () =>
      known && (await isThere(known)) ? known : mix(songs, signature),
    );
  };

  const build = async (): Promise<MusicBed | null> => {
    const signature = musicSignature(film.getState().songs);
    const bed = await buildOnce();
    return musicSignature(film.getState().songs) === signature ? bed : build();
  };

  return {
    build,

    drop: () => {
      film.setState({ musicBed: null });
      state.setState({ bed: 'idle' });
    },

    follow: () => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const buildSoon = () => {
        clearTimeout(timer);
        const { songs } = film.getState();
        if (songs.length > 0 && songs.every(({ duration }) => duration > 0))
          timer = setTimeout(() => void buildOnce().catch(() => {}), PAUSE_MS);
      };
      buildSoon();
      const stop = film.subscribe(({ songs }, before) => {
        if (songs !== before.songs) buildSoon();
      });
      return () => {
        stop();
        clearTimeout(timer);
      };
    },
  };
};
