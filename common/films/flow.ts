import type { SourceNotes } from '../media/source.ts';
import type { BoardEdits } from './board-edits.ts';
import type { FootageFile } from './footage.ts';
import type {
  DupScanSession,
  FootageCheckRecord,
  RoundEvidence,
  StoredDupScan,
} from './footage-scan.ts';
import type { MadeOf } from './made-of.ts';
import type { Review } from './review.ts';
import type { DraftRound, StoredRound } from './rounds.ts';
import type { Section } from './sections.ts';
import type { SongContract } from './song-contract.ts';
import type { BeatMap, MusicBed, Song, SongAnalysis } from './songs.ts';
import type { AudioScanState } from './sound-map.ts';

export type AnalysisState = 'idle' | 'running' | 'done' | 'error' | 'cancelled';
export type GenerateState = 'idle' | 'running' | 'done' | 'error';

/** Everything a highlights film is made of, from its songs to its board, as it is saved. */
export interface FlowState {
  /** Only the film of a full movie's chapter has it. */
  chapterStorageId?: string;
  projectId: string;
  sharedModeRevision?: number;
  /** The full movie that shares this film's footage. */
  sharedMovieId: string | null;
  /** Offered from a shared source before: not offered again once the user removed them. */
  sharedOfferedPaths: string[];
  stepIndex: number;
  /** Older records had Footage before Song. */
  stepOrderVersion: number;
  /** YYYY-MM-DD */
  weddingDate: string | null;
  songs: Song[];
  /** Seconds between two songs. */
  crossfade: number;
  /** By the songs' paths. */
  songAnalyses: Record<string, SongAnalysis>;
  musicBed: MusicBed | null;
  files: FootageFile[];
  /** What its recorders are known by, and clips that it was made of and has no more. */
  sources?: SourceNotes;
  /** Left out because their frame rate could not be read. */
  fpsSkippedFiles: FootageFile[];
  footageMode: string;
  /** Of all songs together; follows from them and their analyses. */
  songAnalysis: BeatMap | null;
  analysisState: AnalysisState;
  dupScan: DupScanSession;
  audioScan: AudioScanState;
  sections: Section[];
  /** Tovix laid out the sections, and nobody has shaped them. */
  sectionsProposed?: boolean;
  /** The cut map that the next film is asked for with. */
  preflightContract: SongContract | null;
  capacityWarningRevealed: boolean;
  /** Shortages that the user accepted. */
  capacityAllowance: FootageCheckRecord | null;
  /** Of the songs and sections that the board's cut map was made for. */
  boardPlanInput: string;
  generateState: GenerateState;
  review: Review | null;
  cloudJobId: string | null;
  /** What the board's film was made of; null: nobody knows. */
  made: MadeOf | null;
  /** Rendered rounds, the newest last. */
  drafts: DraftRound[];
  /** The round that is rendered at the moment: a page that was left goes on with it later. */
  roundAsked?: string | null;
  /** The job whose first round has been rendered. */
  initialRoundPreparedJobId: string | null;
  boardEdits: BoardEdits;
  completedEvidence: RoundEvidence[];
  /** The film that this one was made anew of: its rounds are in a project of their own. */
  earlierFilm?: EarlierFilm;
  /** It was made for this chapter, which has another film by now. */
  formerChapter?: FormerChapter | null;
  /** Of a chapter that has its film, and whose setup is open again. */
  isRenewed?: boolean;
  /** Of a chapter: why its last run ended without a film; empty once its user has gone on. */
  runError?: string;
  /** Of a chapter that is made anew: its film of before, until the new one is there and this one kept apart. */
  lastFilm?: FilmBoard | null;
}

export interface FormerChapter {
  name: string;
  /** The full movie. */
  movieId: string;
}

export interface EarlierFilm {
  projectId: string;
  /** Another film may have been made of it since, and have taken its project. */
  jobId?: string | null;
  rounds: number;
}

/** All that a film has on its board; `film-board.ts` tells what each begins as. */
export type FilmBoard = Pick<
  FlowState,
  | 'review'
  | 'cloudJobId'
  | 'generateState'
  | 'drafts'
  | 'roundAsked'
  | 'boardEdits'
  | 'initialRoundPreparedJobId'
  | 'boardPlanInput'
  | 'made'
>;

/** A film as older versions may have stored it: nothing in it is sure to be there. */
export type StoredFlow = {
  [Member in Exclude<keyof FlowState, 'dupScan' | 'songs' | 'drafts'>]?: FlowState[Member] | null;
} & {
  dupScan?: StoredDupScan | null;
  songs?: Partial<Song>[] | null;
  drafts?: StoredRound[] | null;
  /** The full movie's link back to the highlights project that shares its footage. */
  highlightProjectId?: string | null;
  /** Earlier versions noted the footage of the board's film, and its sections, apart. */
  submittedFiles?: FootageFile[] | null;
  boardAssignmentSnapshot?: Record<string, string> | null;
  /** An earlier film that an earlier version kept with the songs and the footage of the one after it. */
  isSetUpForNext?: boolean;
};
