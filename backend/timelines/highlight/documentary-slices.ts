import type { BuiltDocumentary, TimeSpan } from '../../../common/films/documentary.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { coverPicture, layDocumentary } from '../../documentary/documentary-layout.ts';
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
    video: coverPicture(layout, overlays, fps),
    audio: speech.flatMap(({ clip, ...place }) => speechLanes(clip, place, options)),
    speech: speech.map(({ at }) => ({ start: at.tlStart, end: at.tlEnd })),
    total,
  };
};
