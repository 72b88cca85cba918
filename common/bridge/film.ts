/*
 * Names the calls that build, cut and export films, open their timelines in editors and handle
 * corrections, with the events that tell of progress. Many inputs and answers are `unknown`, so
 * the compiler does not check their shape and the receiver has to narrow them. No call here uses
 * `reporting`: a page subscribes to the events itself.
 */
import type { DraftProgress } from '../progress/film-progress.ts';
import { pushed, request } from './define.ts';

/** Where a song falls silent. */
export interface SongEndingFacts {
  /** Seconds at its end. */
  trailingSilence: number;
  silenceRanges: { start: number; end: number }[];
}

/**
 * Channels without `packing` keep their positional arguments; the packed ones send a single
 * record. In `hd-output-path` the `jobId` is spread last and wins over one in the metadata: ("a",
 * { jobId: "b" }) sends { jobId: "a" }. Absent metadata adds nothing.
 */
export const filmChannels = {
  'render-from-spec': request<(input: unknown) => unknown>(),
  'hd-output-path': request<
    (jobId: string, metadata?: Record<string, unknown>) => unknown
  >().packing((jobId, metadata) => ({ ...metadata, jobId })),
  'build-veloran-music-bed': request<(songs: unknown[]) => unknown>().packing((songs) => ({
    songs,
  })),
  'build-veloran-timeline-preview': request<(input: unknown) => unknown>(),
  'veloran-build-draft': request<(input: unknown) => unknown>(),
  'song-ending-analysis': request<
    (songPath: string, duration: number) => SongEndingFacts
  >().packing((songPath, duration) => ({ songPath, duration })),
  'run-pipeline': request<(input: unknown) => unknown>(),
  'cancel-pipeline': request<() => boolean>(),
  'run-reel': request<(input: unknown) => unknown>(),
  'reels-list-templates': request<() => unknown>(),
  'reels-stage-footage': request<(input: unknown) => unknown>(),
  'run-reel-template': request<(input: unknown) => unknown>(),
  'export-timeline-video': request<(input: unknown) => unknown>(),
  'export-timeline-xml': request<(input: unknown) => unknown>(),
  'export-xml-from-clips': request<(input: unknown) => unknown>(),
  'open-timeline-in-editor': request<(input: unknown) => unknown>(),
  'open-timeline-in-resolve': request<(input: unknown) => unknown>(),
  'open-timeline-in-fcp': request<(input: unknown) => unknown>(),
  'zaze-open-premiere': request<(input: unknown) => unknown>(),
  'zaze-open-resolve': request<(input: unknown) => unknown>(),
  'zaze-open-fcp': request<(input: unknown) => unknown>(),
  'export-draft-movie': request<(input: unknown) => unknown>(),
  'open-correction-image': request<(input: unknown) => unknown>(),
  'save-shot-feedback-pair': request<(input: unknown) => unknown>(),
  'sync-training-backup': request<(pairs: unknown[]) => unknown>().packing((pairs) => ({ pairs })),
  'local-corrections': request<(input: unknown) => unknown>(),
};

/**
 * The first three payloads do not name the run they belong to, so a subscriber must know that
 * itself. The preview counts steps instead of telling a percentage: 3 completed of a total of 12
 * is 25 percent.
 */
export const filmEvents = {
  'pipeline-output': pushed<{ type: 'stdout' | 'stderr'; data: string }>(),
  'render-progress': pushed<{ pct: number }>(),
  'veloran-timeline-preview-progress': pushed<{ completed: number; total: number }>(),
  'veloran-draft-progress': pushed<DraftProgress>(),
};
