import type { JsonRecord } from '../record.ts';
import { pushed, request } from './define.ts';
import type { MediaPick } from './media.ts';

/** A local highlights film; all times in seconds. */
export interface PipelineRunRequest {
  /** Gives the run an output folder of its own. */
  projectId?: string;
  /** The footage when no section holds files. */
  videosPath?: string;
  /** The sections' clips. */
  sections?: Record<string, string[]>;
  sectionOrder?: string[];
  sectionMeta?: Record<string, { type?: string; pct?: number }>;
  songPath?: string;
  songTrimStart?: number;
  /** 0: to its end. */
  songTrimEnd?: number;
  song2Path?: string;
  song2TrimStart?: number;
  song2TrimEnd?: number;
  crossfadeDuration?: number;
  song1FadeIn?: number;
  song1FadeOut?: number;
  song2FadeIn?: number;
  song2FadeOut?: number;
  /** When each song starts in the music. */
  song1StartTime?: number;
  song2StartTime?: number;
  /** How many shots to take from long clips, by their paths. */
  shotCounts?: Record<string, number>;
  /** The seconds that the user starred in long clips, by their paths. */
  momentPicks?: Record<string, number[]>;
}

export interface ReelRunResult {
  /** Null when it was stopped. */
  code: number | null;
  /** The film, when there is one. */
  outputPath: string | null;
}

export interface PipelineRunResult extends ReelRunResult {
  logPath: string;
}

export interface CutReel extends ReelRunResult {
  /** Seconds of each of its shots. */
  cuts: number[];
}

export interface ReelRunRequest {
  /** In the reel's order; the same clip may come more than once. */
  clips: { name: string; path: string; start?: number | null }[];
  songPath?: string | null;
  songStart?: number;
  /** Seconds of the reel. */
  length?: number;
  /** Where clips begin, by their names. */
  starts?: Record<string, number>;
  /** Whether clips may come again to fill the length. */
  allowReuse?: boolean;
  /** What its file is called. */
  name?: string;
}

/** What a reel is made after, as its pack describes it. */
export interface ReelTemplate extends JsonRecord {
  /** The pack's folder. */
  root: string;
  template_id?: string;
  duration_seconds?: number;
  /** Path of its still picture. */
  reference_board?: string;
  /** Path of its music. */
  audio?: string;
  slots?: { start_seconds: number; reference_frame: string }[];
}

export type StagedFootage =
  | { dir: string; staged: false }
  /** Of several picks, with how many videos they hold. */
  | { dir: string; staged: true; count: number };

export interface ReelTemplateRequest {
  templateRoot: string;
  /** The folder that the user chose. */
  footageDir: string;
}

export interface ReelCandidate extends JsonRecord {
  /** Names the shot. */
  candidate_id?: string;
  file?: string;
  /** The file's real path. */
  source_path?: string;
  /** Seconds into the file. */
  start?: number;
  duration?: number;
}

/** A place in the reel with the shot that it shows and others that would fit. */
export interface ReelSlot extends JsonRecord {
  /** A number, or one as text. */
  slot_id?: number | string;
  start_seconds?: number;
  primary?: ReelCandidate;
  reserves: ReelCandidate[];
}

/** The choices behind a reel. */
export interface ReelBoard extends JsonRecord {
  slots: ReelSlot[];
}

export interface ReelTemplateResult {
  /** -1 when the program did not start. */
  code: number | null;
  outputDir: string;
  /** What the program told, in its order. */
  events: unknown[];
  error: JsonRecord | null;
  outputPath: string | null;
  choicesManifestPath: string | null;
  board: ReelBoard | null;
}

export const pipelineChannels = {
  'run-pipeline': request<(film: PipelineRunRequest) => PipelineRunResult>({ isUncalled: true }),
  /** Answers whether one was being made: a highlights film, or the reels if those are named. */
  'cancel-pipeline': request<(what?: 'reels') => boolean>(),
  'run-reel': request<(reel: ReelRunRequest) => CutReel>(),
  'reels-list-templates': request<() => ReelTemplate[]>(),
  'reels-stage-footage': request<(picked: Partial<MediaPick>) => StagedFootage | null>({
    isUncalled: true,
  }),
  'run-reel-template': request<(reel: ReelTemplateRequest) => ReelTemplateResult>({
    isUncalled: true,
  }),
};

export const pipelineEvents = {
  'pipeline-output': pushed<{ type: 'stdout' | 'stderr'; data: string }>(),
};
