import type { EditorClip } from '../../../common/films/editor-clips.ts';

const SHORTEST = 0.05;
const USUAL_LENGTH = 2;

/** Seconds of the film. */
export const cutLength = ({ duration, inSec, outSec }: EditorClip): number => {
  if (duration) return duration;
  const span = Number(outSec) - Number(inSec);
  return Number.isFinite(span) ? Math.max(SHORTEST, span) : USUAL_LENGTH;
};

/** Seconds into the source. */
export const cutStart = ({ start_in_file, inSec }: EditorClip): number =>
  start_in_file ?? inSec ?? 0;
