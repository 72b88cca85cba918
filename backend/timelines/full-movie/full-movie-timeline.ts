/*
 * Turns a list of chapters into the slices and lanes of one film. Each chapter is first built in
 * its own seconds and cut into blocks; planJoins then places the blocks, and only after that are
 * pictures and sounds moved by the start of their block. Sound gets its join envelope last, since
 * that is reckoned from film times. Ranges, colours and the total are all read from the placed
 * segments, so they agree with the slices.
 */
import { TIMELINE_KIND } from '../../../common/films/chapter-kinds.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { roleOf } from '../fcpxml/sounds.ts';
import { mergeGainEnvelopes } from '../slices/gain-envelope.ts';
import { montageSlices } from '../slices/montage-slices.ts';
import { isAudioFile } from '../sources/audio-files.ts';
import {
  blocksOf,
  type ChapterBlock,
  type FullMovieEditorChapter,
  type MulticamChapter,
  type Pieces,
} from './chapters.ts';
import { audioEnvelope, type JoinPlace, planJoins } from './full-movie-joins.ts';

/** A whole film on one timeline: its chapters, each built in its own way, joined by overlaps. */

/** Seconds between chapters. */
export const FULL_MOVIE_GAP_S = 0;

/**
 * On success both lists may be absent, which counts as empty; a chapter without pictures is then
 * left out of the film.
 */
export type LiveTimeline =
  | { ok: true; videoSlices?: VideoSlice[]; audioLanes?: AudioLane[] }
  | { ok: false; error?: string };

/** Where a chapter lies, in seconds of the timeline. */
export interface ChapterRange {
  name: string;
  /**
   * Place in the list that was passed in; numbers are skipped where a chapter had no pictures.
   */
  chapterIndex: number;
  start: number;
  end: number;
  label: string;
  color: string;
}

export interface FullMovieTimeline extends Pieces {
  /** Resolve's colour for each clip, by its place in the order of exported tracks. */
  resolveColors: Record<number, string>;
  /**
   * In film order, one for each chapter with pictures; neighbours overlap where their blocks do.
   */
  chapters: ChapterRange[];
  segments: (ChapterBlock & JoinPlace)[];
  total: number;
}

/** An editor that switches off the music leaves what was said. */
const withLiveRole = (lane: AudioLane): AudioLane => ({
  audioRole: roleOf({ trackRole: isAudioFile(lane.file) ? 'recorder' : 'dialogue' }),
  ...lane,
});

/**
 * Lays the blocks one after another again and drops their overlaps: lengths of 60 and 30 with a
 * gap of 2 give 0–60 and 62–92. The fades must become 0, or audioEnvelope would still bend the
 * sound at joins that no longer exist. The gap also falls between two recordings of one chapter.
 */
const withGaps = <Segment extends JoinPlace>(segments: Segment[], gap: number): Segment[] => {
  let next = 0;
  return segments.map((segment) => {
    const start = next;
    const end = start + segment.duration;
    next = end + gap;
    return { ...segment, start, end, fadeIn: 0, fadeOut: 0 };
  });
};

/**
 * Joins the blocks of a chapter into one range: the first sets the start, each later one moves the
 * end. This relies on segments being in film order.
 */
const chapterRanges = (segments: (ChapterBlock & JoinPlace)[]): ChapterRange[] => {
  const ranges = new Map<number, ChapterRange>();
  for (const { chapterIndex, name, start, end, label, color } of segments) {
    const first = ranges.get(chapterIndex);
    if (first) first.end = end;
    else ranges.set(chapterIndex, { name, chapterIndex, start, end, label, color });
  }
  return [...ranges.values()];
};

export interface FullMovieOptions<Multicam extends MulticamChapter> {
  buildLive: (chapter: Multicam) => Promise<LiveTimeline>;
  gapSeconds?: number;
}

export const fullMovieSlices = async <Multicam extends MulticamChapter>(
  chapters: FullMovieEditorChapter<Multicam>[],
  { buildLive, gapSeconds = FULL_MOVIE_GAP_S }: FullMovieOptions<Multicam>,
): Promise<FullMovieTimeline> => {
  const piecesOf = async (chapter: FullMovieEditorChapter<Multicam>): Promise<Pieces> => {
    if (chapter.kind === 'montage') return montageSlices(chapter);
    // Chapters that bring their own pieces end here. The constant's name misleads: a chapter whose
    // kind is the string 'live' goes on to buildLive.
    if (chapter.kind === TIMELINE_KIND.live)
      return { video: chapter.video ?? [], audio: (chapter.audio ?? []).map(withLiveRole) };
    const built = await buildLive(chapter);
    if (!built.ok) throw new Error(`${chapter.name}: ${built.error || 'timeline build failed'}`);
    return { video: built.videoSlices ?? [], audio: built.audioLanes ?? [] };
  };

  const blocks: (ChapterBlock & Pieces)[] = [];
  // Chapters are built one at a time, and the first failure ends the whole film. The index is
  // taken before empty chapters are dropped, so a chapter's index doesn't depend on whether others
  // have pictures.
  for (const [index, chapter] of chapters.entries()) {
    const pieces = await piecesOf(chapter);
    if (pieces.video.length > 0) blocks.push(...blocksOf(chapter, index, pieces));
  }
  const joined = planJoins(blocks);
  const segments = gapSeconds > 0 ? withGaps(joined, gapSeconds) : joined;

  // Pieces count from the start of their block, so adding the segment's start gives film time.
  // Label and chapter name come after the spread and replace what the piece had.
  const moved = <Piece extends VideoSlice | AudioLane>(
    piece: Piece,
    segment: ChapterBlock & JoinPlace,
  ) => ({
    ...piece,
    tlStart: piece.tlStart + segment.start,
    tlEnd: piece.tlEnd + segment.start,
    label: segment.label,
    chapter: segment.name,
  });
  const video = segments.flatMap((segment) =>
    segment.video.map((slice) => ({
      ...moved(slice, segment),
      videoTrack: segment.videoTrack,
    })),
  );
  const audio = segments.flatMap((segment) =>
    segment.audio.map((piece) => {
      const lane = moved(piece, segment);
      // Must use the moved lane: audioEnvelope compares its times with the segment's film times,
      // though the points it returns count from the lane's start.
      const gainEnvelope = mergeGainEnvelopes(lane.gainEnvelope, audioEnvelope(lane, segment));
      return { ...lane, audioGroup: segment.videoTrack, gainEnvelope };
    }),
  );
  // Keyed by label, so segments that share a label share the last colour set for it.
  const colors = new Map(segments.map(({ label, color }) => [label, color]));
  // Lower track first, then by time: the order in which resolveColors numbers the clips. A sorted
  // copy is used, so the returned video stays in film order.
  const exported = video.toSorted((a, b) => a.videoTrack - b.videoTrack || a.tlStart - b.tlStart);
  return {
    video,
    audio,
    resolveColors: Object.fromEntries(
      exported.map(({ label }, index) => [index, colors.get(label) ?? '']),
    ),
    chapters: chapterRanges(segments),
    segments: segments.map(({ video: _video, audio: _audio, ...segment }) => segment),
    total: segments.at(-1)?.end ?? 0,
  };
};
