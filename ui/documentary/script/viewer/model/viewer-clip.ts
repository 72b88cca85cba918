import type { SpeechClip, TimeSpan } from '../../../../../common/films/documentary.ts';
import { clamp } from '../../../../shared/clamp.ts';
import { clipRanges } from '../../../model/clips.ts';

/** A clip as it is played: from its preview, which holds nothing else, or from the camera's own file. */
export interface ViewerClip extends Omit<SpeechClip, 'ranges'> {
  url: string;
  /** The recorder that is heard beside the camera's own file; null where what is played has the sound. */
  audioUrl: string | null;
  /** What is heard of the camera's file, one after another. */
  sourceRanges: TimeSpan[];
  /** Seconds of the file that is played. */
  start: number;
  end: number;
  /** Where it is the camera's own. */
  ranges?: TimeSpan[];
  autoplay: boolean;
  /** Another one for each time that a clip is to be loaded. */
  playToken: number;
}

/** What the viewer plays, and where it is. */
export interface ViewerReport {
  /** Null without a clip. */
  id: string | null;
  path: string | null;
  playing: boolean;
  /** Seconds of the camera's file. */
  time: number | null;
}

/** Where the camera's file is while a preview of these ranges is at `position`. */
export const sourceTimeAt = (ranges: TimeSpan[], position: number): number => {
  let rest = Math.max(0, position);
  for (const { start, end } of ranges) {
    if (rest < end - start) return start + rest;
    rest -= end - start;
  }
  return ranges.at(-1)?.end ?? position;
};

/** Seconds of speech up to a place in the preview. */
export const playedOf = (clip: ViewerClip, position: number): number =>
  clipRanges(clip).reduce(
    (total, { start, end }) => total + clamp(position - start, 0, end - start),
    0,
  );
