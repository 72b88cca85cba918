import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { MusicBed, Song, SongAnalysis } from '../../../common/films/songs.ts';
import { buildBeatMap, FEWEST_BEATS } from '../../film/model/beat-map.ts';
import { fitSectionsToLength } from '../../film/model/sections.ts';
import type { Bed, BedStatus } from '../../film/music-bed.ts';
import type { FilmStore } from '../../film/saving.ts';
import { musicLength, musicSignature } from '../../media/playing/model/song-lengths.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import type { CutMap } from '../sections/cut-map.ts';
import type { Analysis } from './analysis.ts';
import { followLeadingSilence } from './leading-silence.ts';

export interface MusicState {
  bed: BedStatus;
  analysisError: string;
}

/** The film's songs, what the service heard in them, and the one file they are mixed into. */
export interface Music {
  state: StoreApi<MusicState>;
  /** The sections, the cut map and the analyses follow. */
  changeSongs(songs: Song[], options?: { resetAnalysis?: boolean }): void;
  /** Null when it failed or something newer began; callers at the same time share one run. */
  analyse(): Promise<Record<string, SongAnalysis> | null>;
  cancelAnalysis(): void;
  /** The current bed, or a new one; null when songs changed meanwhile. Rejects when it fails. */
  buildBed(): Promise<MusicBed | null>;
  /** Follows the songs until the returned function is called. */
  follow(): () => void;
}

/** Sections can be cut to the music. */
export const isMusicReady = ({
  songs,
  analysisState,
  songAnalysis,
}: Pick<FlowState, 'songs' | 'analysisState' | 'songAnalysis'>): boolean =>
  Boolean(songs[0]?.path) &&
  analysisState === 'done' &&
  ((songAnalysis?.beats.length ?? 0) >= FEWEST_BEATS || (songAnalysis?.bpm ?? 0) > 0);

const samePaths = (one: Song[], other: Song[]): boolean =>
  one.length === other.length && one.every(({ path }, index) => path === other[index]?.path);

/** What decides on where beats fall: volumes and fades, which change many times a second, do not. */
const placesOf = (songs: Song[]): unknown[][] =>
  songs.map(({ path, duration, trimStart, trimEnd, startTime }) => [
    path,
    duration,
    trimStart,
    trimEnd,
    startTime,
  ]);

/** The beats of all songs together follow the songs and what was heard in them. */
const followBeatMap = (film: FilmStore): (() => void) =>
  film.subscribe(({ songs, songAnalyses }, before) => {
    const hasMoved = songs !== before.songs && !deepEqual(placesOf(songs), placesOf(before.songs));
    if (hasMoved || songAnalyses !== before.songAnalyses)
      film.setState({ songAnalysis: buildBeatMap(songs, songAnalyses) });
  });

export const createMusicState = (): StoreApi<MusicState> =>
  createStore<MusicState>(() => ({ bed: 'idle', analysisError: '' }));

interface Parts {
  film: FilmStore;
  state: StoreApi<MusicState>;
  analysis: Analysis;
  bed: Bed;
  cutMap: CutMap;
}

export const createMusic = ({ film, state, analysis, bed, cutMap }: Parts): Music => {
  const changeSongs: Music['changeSongs'] = (songs, { resetAnalysis = false } = {}) => {
    const before = film.getState();
    film.setState({ songs });
    if (musicSignature(songs) !== musicSignature(before.songs)) {
      cutMap.reset();
      const sections = fitSectionsToLength(
        before.sections,
        musicLength(before.songs),
        musicLength(songs),
      );
      if (sections !== before.sections) cutMap.changeSections(sections);
    }
    if (resetAnalysis || !samePaths(songs, before.songs)) analysis.restart();
    bed.drop();
  };

  return {
    state,
    changeSongs,
    analyse: analysis.analyse,
    cancelAnalysis: analysis.cancel,
    buildBed: bed.build,
    follow: () => {
      const stops = [
        followBeatMap(film),
        analysis.follow(),
        bed.follow(),
        followLeadingSilence(film, changeSongs),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
