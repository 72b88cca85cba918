/** A film as pages hand it to editors: its cuts end to end, and what is heard beside them. */

/** One cut, in either form that pages have it; all times in seconds. */
export interface EditorClip {
  file: string;
  /** Into the source. */
  start_in_file?: number;
  /** Of the film. */
  duration?: number;
  /** Into the source, where `start_in_file` is absent. */
  inSec?: number;
  /** `inSec` and the cut's length in the film, whatever its speed. */
  outSec?: number;
  /** 1 if absent. */
  speed?: number;
  /** Degrees clockwise; null leaves the picture as its file says. */
  rotation?: number | null;
  /** The user marked the shot. */
  flagged?: boolean;
  /** False: the camera's sound is not on the timeline. */
  includeSourceAudio?: boolean;
  /** On the timeline, but silent. */
  sourceAudioMuted?: boolean;
}

/** A song, or a piece of live sound; all times in seconds. */
export interface EditorSongLane {
  path: string;
  name?: string;
  /** Into the file. */
  inSec?: number;
  /** Into the file; a song that ends no later than it begins plays on under the whole film. */
  outSec?: number;
  /** Of the film. */
  tlStartSec?: number;
  fadeInSec?: number;
  fadeOutSec?: number;
  gainDb?: number;
  /** Music if absent. */
  kind?: 'live';
}
