import type { BuiltDocumentary, DocumentaryBuildRequest } from '../films/documentary.ts';
import type { EditorSongLane } from '../films/editor-clips.ts';
import type { RoundPick } from '../films/rounds.ts';
import type { SelectedClipRow } from '../films/selected-clips.ts';
import type { SongEnding } from '../films/song-contract.ts';
import type { Song } from '../films/songs.ts';
import type { SourceNotes } from '../media/source.ts';
import type { DraftProgress } from '../progress/film-progress.ts';
import { pushed, request } from './define.ts';
import type { Failure } from './failure.ts';

/** Where a song falls silent. */
export interface SongEndingFacts {
  /** Seconds at its end. */
  trailingSilence: number;
  silenceRanges: { start: number; end: number }[];
}

export type DraftBuildCut = Pick<
  RoundPick,
  'file' | 'start' | 'dur' | 'speed' | 'sourceDur' | 'rotation' | 'sectionId' | 'color'
>;

/** A piece of a source's own sound over the music; all times in seconds. */
export interface DraftLiveSound {
  path: string;
  name?: string;
  kind?: 'live';
  /** Of the source. */
  inSec: number;
  outSec: number;
  /** Of the film. */
  tlStartSec: number;
  fadeInSec?: number;
  fadeOutSec?: number;
}

export interface DraftBuildRequest {
  /** In the film's order. */
  cuts: DraftBuildCut[];
  /** Plays from its start. */
  songPath: string;
  songEnding?: SongEnding | null;
  liveAudio?: DraftLiveSound[];
  round: number;
  /** The same request under the same key finds the film that is there. */
  requestKey?: string | null;
  /** Without one no progress is told. */
  progressId?: string;
  /** What goes before the highlights. */
  documentary?: DocumentaryBuildRequest | null;
}

/** How a film ends on its song, in seconds of the film. */
export interface SongEndFacts {
  /** Black from here on. */
  videoEnd: number;
  /** Silent from here on. */
  audioEnd: number;
  outputEnd: number;
}

export interface DraftBuildResult {
  ok: true;
  path: string;
  /** The film was there already; nothing is told of its sections then. */
  cached?: true;
  sectionsBuilt?: number;
  sectionsReused?: number;
  songEndPlan?: SongEndFacts | null;
  documentary: BuiltDocumentary | null;
  /** The documentary is not in the film. */
  soundUnavailable: boolean;
  /** How large the source of each cut is. */
  sourceBytes?: number[];
}

/** One stretch of the board's preview; black without a path. All times in seconds. */
export interface TimelinePreviewEntry {
  key?: string;
  path?: string;
  sourceStart?: number;
  duration: number;
  speed?: number;
  /** How much of the source it may use. */
  sourceDuration?: number;
}

export interface TimelinePreviewRequest {
  entries: TimelinePreviewEntry[];
  width?: number;
  height?: number;
  fps?: number;
}

export type TimelinePreviewResult = { ok: true; path: string; cached: boolean } | Failure;

export interface MusicBedResult {
  ok: boolean;
  path?: string;
  /** Seconds. */
  duration?: number;
  /** Changes with everything that is heard. */
  hash?: string;
  error?: string;
}

export interface HdRenderRequest {
  /** A `RenderPlan` as the service gave it; it is judged before anything runs. */
  spec: unknown;
  /** The clips' local paths by the names under which they went up. */
  clipMap: Record<string, string>;
  /** What the clips are known by. */
  sources?: SourceNotes;
  song1Path?: string | null;
  song2Path?: string | null;
  /** A free name among the downloads without it. */
  outPath?: string | null;
  /** For a timeline beside the film. */
  xml?: { selectedClips: SelectedClipRow[]; songs: EditorSongLane[] } | null;
}

export type HdRenderFailure = Failure &
  (
    | { code: 'bad_spec' | 'unsafe_spec' | 'render_failed' }
    /** With the names of the clips and songs that are not there, or have others in their places. */
    | { code: 'missing_files'; missing: string[] }
  );

export type HdRenderResult =
  { ok: true; outPath: string; bytes: number; xmlPath: string | null } | HdRenderFailure;

/** How a render ends whose footage is not where it was; it can be made once the drive is back. */
export const SOURCES_AWAY = 'Source media is unavailable. Reconnect the original drive.';

export const renderChannels = {
  'veloran-build-draft': request<(input: DraftBuildRequest) => DraftBuildResult>(),
  'build-veloran-timeline-preview':
    request<(input: TimelinePreviewRequest) => TimelinePreviewResult>(),
  'build-veloran-music-bed': request<(songs: Song[]) => MusicBedResult>().packing((songs) => ({
    songs,
  })),
  'song-ending-analysis': request<
    (songPath: string, duration: number) => SongEndingFacts
  >().packing((songPath, duration) => ({ songPath, duration })),
  'render-from-spec': request<(input: HdRenderRequest) => HdRenderResult>(),
};

export const renderEvents = {
  'render-progress': pushed<{ pct: number }>(),
  'veloran-timeline-preview-progress': pushed<{ completed: number; total: number }>(),
  'veloran-draft-progress': pushed<DraftProgress>(),
};
