import { TIMELINE_KIND } from '../../../common/films/chapter-kinds.ts';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { envelopeFrom } from '../slices/gain-envelope.ts';
import type { JoinBlock } from './full-movie-joins.ts';

/** The chapters of a whole film, and the blocks in which each goes on its timeline. */

/** The colours by which chapters are told apart; both editors' names for each, in one order. */
export const PREMIERE_LABELS = [
  ...['Iris', 'Caribbean', 'Lavender', 'Cerulean', 'Forest', 'Mango'],
  ...['Purple', 'Teal', 'Magenta', 'Tan', 'Green', 'Yellow'],
];
const RESOLVE_COLORS = [
  ...['Blue', 'Teal', 'Purple', 'Navy', 'Green', 'Orange'],
  ...['Violet', 'Lime', 'Pink', 'Tan', 'Olive', 'Yellow'],
];

export interface Pieces {
  video: VideoSlice[];
  audio: AudioLane[];
}

export interface MontageChapter {
  kind: 'montage';
  name: string;
  clips: EditorClip[];
  songs?: EditorSongLane[];
}

/** Recordings that stand for themselves. */
export interface LiveChapter extends Partial<Pieces> {
  kind: typeof TIMELINE_KIND.live;
  name: string;
}

/** Cut from several cameras; only its builder knows more of it. */
export interface MulticamChapter {
  kind: typeof TIMELINE_KIND.multicam;
  name: string;
}

export type FullMovieEditorChapter<Multicam extends MulticamChapter = MulticamChapter> =
  MontageChapter | LiveChapter | Multicam;

export interface ChapterBlock extends JoinBlock {
  name: string;
  label: string;
  color: string;
}

const latestEnd = (pieces: (VideoSlice | AudioLane)[]): number =>
  Math.max(0, ...pieces.map(({ tlEnd }) => tlEnd));

/** What of a piece lies in the range, counted from the range's start. */
const cutTo = <Piece extends VideoSlice | AudioLane>(
  pieces: Piece[],
  range: { start: number; end: number },
): Piece[] =>
  pieces.flatMap((piece) => {
    const start = Math.max(piece.tlStart, range.start);
    const end = Math.min(piece.tlEnd, range.end);
    if (!(end > start)) return [];
    const cut = start - piece.tlStart;
    const envelope = 'gainEnvelope' in piece ? piece.gainEnvelope : undefined;
    return {
      ...piece,
      tlStart: start - range.start,
      tlEnd: end - range.start,
      srcIn: piece.srcIn + cut * (piece.speed ?? 1),
      ...(envelope && { gainEnvelope: envelopeFrom(envelope, cut) }),
    };
  });

export const blocksOf = (
  { kind, name }: FullMovieEditorChapter,
  chapterIndex: number,
  pieces: Pieces,
): (ChapterBlock & Pieces)[] => {
  // Separate recordings are separate moments; all else stays as it was cut.
  const ranges =
    kind === TIMELINE_KIND.live
      ? pieces.video.map(({ tlStart, tlEnd, shared }) => ({ start: tlStart, end: tlEnd, shared }))
      : [{ start: 0, end: latestEnd([...pieces.video, ...pieces.audio]), shared: undefined }];
  const color = chapterIndex % PREMIERE_LABELS.length;
  return ranges.map((range) => ({
    chapterIndex,
    name,
    sourceStart: range.start,
    duration: range.end - range.start,
    shared: range.shared,
    ...(kind === 'montage' && { pictureEnd: latestEnd(pieces.video) }),
    label: PREMIERE_LABELS[color] ?? '',
    color: RESOLVE_COLORS[color] ?? '',
    video: cutTo(pieces.video, range),
    audio: cutTo(pieces.audio, range),
  }));
};
