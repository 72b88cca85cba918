import type { BuiltDocumentary, TimeSpan } from '../../../common/films/documentary.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { coverPicture, layDocumentary, SAME_TIME } from '../../documentary/documentary-layout.ts';
import { framesBehind } from '../sources/within-source.ts';
import { type DocumentaryOptions, speechLanes } from './speech-sound.ts';

/** The film of speeches, laid out from its cameras' and recorders' own files. */

export interface DocumentarySlices {
  video: VideoSlice[];
  audio: AudioLane[];
  /** Where somebody speaks. */
  speech: TimeSpan[];
  /** Seconds. */
  total: number;
}

/**
 * The film holds the last picture of a speech that goes on to its clip's end: an editor, who would show
 * black there, has the last frames once more.
 */
const heldToItsEnd = (
  piece: VideoSlice,
  { fps = 25, lengths }: DocumentaryOptions,
): VideoSlice[] => {
  const length = piece.kind === 'speech' ? lengths?.get(piece.file) : undefined;
  const behind = length ? framesBehind(piece, length, fps) / fps : 0;
  if (behind === 0) return [piece];
  const { tlStart, tlEnd, srcIn } = piece;
  const end = tlEnd - behind;
  if (end <= tlStart + SAME_TIME) return [{ ...piece, srcIn: Math.max(0, srcIn - behind) }];
  const again = Math.max(0, srcIn + end - tlStart - behind);
  return [
    { ...piece, tlEnd: end },
    { ...piece, tlStart: end, srcIn: again },
  ];
};

export const documentarySlices = (
  { plan, breaths = [], overlays = [], duration }: BuiltDocumentary,
  options: DocumentaryOptions = {},
): DocumentarySlices => {
  const { fps = 25 } = options;
  const layout = layDocumentary(plan?.clips ?? [], breaths, fps);
  const { speech, total } = layout;
  if (!(Math.abs(total - duration) <= 1 / fps + 0.001))
    throw new Error('Saved documentary timing does not match its source cuts.');
  return {
    video: coverPicture(layout, overlays, fps).flatMap((piece) => heldToItsEnd(piece, options)),
    audio: speech.flatMap(({ clip, ...place }) => speechLanes(clip, place, options)),
    speech: speech.map(({ at }) => ({ start: at.tlStart, end: at.tlEnd })),
    total,
  };
};
