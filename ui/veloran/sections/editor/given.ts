import type { AnalysisState } from '../../../../common/films/flow.ts';
import type { Section } from '../../../../common/films/sections.ts';
import type { ContractSlot } from '../../../../common/films/song-contract.ts';
import type { BeatMap, Song } from '../../../../common/films/songs.ts';
import { isMusicReady } from '../../music/music.ts';
import type { CutMapState, SectionsOptions } from '../cut-map.ts';

/** What the editor's host gives it, and hears from it. */
export interface SectionsEditorProps {
  /** What plays: the mixed music, or the songs until there is one. */
  songs: Song[];
  /** Whose waveform is drawn, unless the song is trimmed here. */
  waveformSong?: Song | null;
  analysis: BeatMap | null;
  analysisState: AnalysisState;
  analysisError?: string;
  sections: Section[];
  /** Nobody has shaped them: they are still fitted to the music. */
  areProposed?: boolean;
  onSectionsChange: (sections: Section[], options?: SectionsOptions) => void;
  /** The cuts that the film has already: dropped boundaries go to their joins. */
  fixedCutSlots?: ContractSlot[] | null;
  /** Boundaries stay where they are dropped, whatever the cuts. */
  keepBoundaryPosition?: boolean;
  contractState?: CutMapState['status'];
  contractError?: string;
  onRetryAnalysis?: () => void;
  onContinue?: () => void;
  /** A part of another page, without a head of its own. */
  embedded?: boolean;
  maxSections?: number;
  /** Sections of the project's footage library, offered when one is added. */
  projectSections?: Section[];
  disabled?: boolean;
  visible?: boolean;
  /** Seconds of the whole song. With it a single song can be trimmed here. */
  onSongTrim?: (start: number, end: number) => void;
  onSongFades?: (fadeIn: number, fadeOut: number) => void;
  onRelinkSong?: () => void;
}

/** 'waiting': the song is being listened to, or will be. */
export type MusicReadiness = 'missing' | 'waiting' | 'failed' | 'ready';

export const musicReadiness = ({
  songs,
  analysis,
  analysisState,
}: Pick<SectionsEditorProps, 'songs' | 'analysis' | 'analysisState'>): MusicReadiness => {
  if (!songs[0]?.path) return 'missing';
  if (isMusicReady({ songs, analysisState, songAnalysis: analysis })) return 'ready';
  return analysisState === 'idle' || analysisState === 'running' ? 'waiting' : 'failed';
};
