/** Frames a second, exactly: of NTSC rates `fps` is the fraction, `timebase` the round number. */
export interface SourceRate {
  fps: number;
  timebase: number;
  ntsc: boolean;
}

/** What the clock of a camera or a sound recorder showed at the first frame. */
export interface StartTimecode {
  /** Frames of the file since 00:00:00:00. */
  frame: number;
  /** A recorder's own count, which need not fall on a frame. */
  sample?: number;
  /** The count skips numbers to keep up with the clock. */
  isDropFrame: boolean;
  /** Told by a camera's own data alone, which Final Cut Pro does not read: it counts from 0. */
  isCameraData?: true;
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
  /** Its editor fits the picture into the frame by itself; others show it in its own pixels. */
  isFitted?: true;
  /** Degrees clockwise by which the file asks to be turned; absent where it does not. */
  turned?: number;
  /** Absent where the camera stamped none. */
  startTimecode?: StartTimecode;
}
