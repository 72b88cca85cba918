/** What the service makes of several cameras: a list of cuts, and one clock for all sources. */

/** The tone of a room below the voices, in every film of a cut: a factor. */
export const ROOM_TONE_GAIN = 0.18;

/** A source's name at the service. */
type Alias = string;

export interface MulticamSegment {
  src: Alias;
  /** Seconds of the source. */
  in: number;
  dur: number;
  /** A gap that no camera filmed. */
  black?: boolean;
  /** Degrees clockwise: 0, 90, 180 or 270. */
  straighten?: number;
  /** Seconds of the recorder at its start, where the sound follows each segment. */
  recIn?: number;
  /** Of a party. */
  round?: number;
}

/** In the order of the film. */
export type MulticamCutList = MulticamSegment[];

export interface ReviewRange {
  /** Seconds of the cut. */
  start: number;
  end: number;
  reason: string;
  severity?: 'warning' | 'error';
}

/** All sources on the recorder's clock, in seconds. */
export interface MulticamSyncMap {
  /** 50 if absent. */
  fps?: number;
  kind?: 'ceremony' | 'party';
  recorder?: Alias;
  recDuration?: number;
  /** Cameras whose own sound is heard, where no recorder ran. */
  cameraAudio?: Alias[];
  cameraAudioStarts?: Record<Alias, number>;
  /** Where the cut begins; 0 if absent. */
  t0?: number;
  /** Milliseconds by which the sound is taken later. */
  lipAdvanceMs?: number;
  /** Where each file begins. */
  offsets?: Record<Alias, number>;
  durations?: Record<Alias, number>;
  drift?: Record<Alias, number>;
  syncRejected?: Record<Alias, true>;
  mains?: Alias[];
  backups?: Alias[];
  /** Files whose microphones give the tone of the room. */
  ambience?: Alias[];
  straighten?: Record<Alias, number>;
  reviewRanges?: ReviewRange[];
}
