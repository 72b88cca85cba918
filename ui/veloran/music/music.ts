import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { MusicBed, Song, SongAnalysis } from '../../../common/films/songs.ts';
import { buildBeatMap, FEWEST_BEATS } from '../../film/model/beat-map.ts';
import { haveSameBeats } from '../../film/model/plan-signature.ts';
import { sectionsForSongs } from '../../film/model/song-sections.ts';
import type { Bed, BedStatus } from '../../film/music-bed.ts';
import type { FilmStore } from '../../film/saving.ts';
import { haveSameFiles, isSameFile } from '../../media/playing/model/song-file.ts';
import type { CutMap } from '../sections/cut-map.ts';
import type { Analysis } from './analysis.ts';
import { followLeadingSilence } from './leading-silence.ts';
import { createRewrittenSongs } from './rewritten-songs.ts';

export interface MusicState {
  bed: BedStatus;
  analysisError: string;
}

/** The film's songs, what the service heard in them, and the one file they are mixed into. */
export interface Music {
  state: StoreApi<MusicState>;
  /** The sections, the cut map and the analyses follow. */
  changeSongs(songs: Song[]): void;
  /** Songs that were exported anew to their own files are those that play now. */
  takeRewritten(): Promise<void>;
  /** Null when it failed or something newer began; callers at the same time share one run. */
  analyse(): Promise<Record<string, SongAnalysis> | null>;
  cancelAnalysis(): void;
  /** The current bed, or a new one; null without songs. Rejects when it fails. */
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

/** The beats of all songs together follow the songs and what was heard in them. */
const followBeatMap = (film: FilmStore): (() => void) =>
  film.subscribe(({ songs, songAnalyses }, before) => {
    const isMoved = songs !== before.songs && !haveSameBeats(songs, before.songs);
    if (isMoved || songAnalyses !== before.songAnalyses)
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
  const changeSongs: Music['changeSongs'] = (songs) => {
    const before = film.getState();
    film.setState({ songs });
    if (!haveSameBeats(songs, before.songs)) {
      cutMap.reset();
      const sections = sectionsForSongs(songs, before);
      const areProposed = before.sectionsProposed;
      if (sections !== before.sections) cutMap.changeSections(sections, { areProposed });
    }
    if (!haveSameFiles(songs, before.songs))
      analysis.restart(songs.filter((song) => before.songs.some((old) => isSameFile(song, old))));
    bed.drop();
  };

  const rewritten = createRewrittenSongs(film, changeSongs);

  return {
    state,
    changeSongs,
    takeRewritten: rewritten.take,
    analyse: analysis.analyse,
    cancelAnalysis: analysis.cancel,
    buildBed: bed.build,
    follow: () => {
      const stops = [
        followBeatMap(film),
        analysis.follow(),
        bed.follow(),
        followLeadingSilence(film, changeSongs),
        rewritten.follow(),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
