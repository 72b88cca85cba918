/** Frames a second, exactly: of NTSC rates `fps` is the fraction, `timebase` the round number. */
export interface SourceRate {
  fps: number;
  timebase: number;
  ntsc: boolean;
}

/** What an editor must know of a source file. */
export interface ExportMedia extends SourceRate {
  /** Seconds. */
  duration: number;
  /** 0 without a picture. */
  width: number;
  height: number;
  hasVideo: boolean;
  hasAudio: boolean;
  /** 0 without sound. */
  channels: number;
  sampleRate: number;
}
