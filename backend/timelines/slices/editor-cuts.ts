import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import { shotStart } from '../../../common/films/shot-start.ts';
import type { VideoSlice } from '../../../common/films/timeline-slices.ts';

const SHORTEST = 0.05;
const USUAL_LENGTH = 2;

/** Seconds of the film. */
export const cutLength = ({ duration, inSec, outSec }: EditorClip): number => {
  if (duration) return duration;
  const span = Number(outSec) - Number(inSec);
  return Number.isFinite(span) ? Math.max(SHORTEST, span) : USUAL_LENGTH;
};

/** Seconds into the source, where the film's shot begins too. */
export const cutStart = ({ start_in_file, inSec, speed }: EditorClip): number =>
  shotStart(start_in_file ?? inSec ?? 0, speed || 1);

/** A cut in its place on the timeline. */
export const sliceOf = (clip: EditorClip, tlStart: number, tlEnd: number): VideoSlice => ({
  ...{ file: clip.file, tlStart, tlEnd, srcIn: cutStart(clip) },
  speed: clip.speed ?? 1,
  // Without one a picture stays as its file says; 0 would turn it back.
  rotation: clip.rotation,
  flagged: Boolean(clip.flagged),
});

/**
 * A film with songs is heard by them alone: its cameras' sound lies under them, silent, unless the
 * clips say otherwise.
 */
export const underSongs = (clips: EditorClip[], songs: EditorSongLane[] = []): EditorClip[] =>
  songs.length > 0 ? clips.map((clip) => ({ sourceAudioMuted: true, ...clip })) : clips;
