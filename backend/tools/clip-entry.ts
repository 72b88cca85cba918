/** What camcorders write as a stream, without an index: FFmpeg finds a picture behind the moment. */
const IS_STREAM = /\.(?:m2?ts|ts|mpe?g)$/i;
/** Longer than from one picture that stands for itself to the next. */
const LEAD = 5;

export interface ClipEntry {
  /** FFmpeg's options in front of the clip. */
  options: string[];
  /** Seconds that are read before the moment. */
  lead: number;
}

/** How a clip is entered so that its picture at that second is found. */
export const enterClip = (file: string, seconds: number): ClipEntry => {
  // Whole seconds lie on every clock: no frame is lost by rounding.
  const from = IS_STREAM.test(file) ? Math.max(0, Math.floor(seconds - LEAD)) : seconds;
  return { options: ['-ss', String(from)], lead: seconds - from };
};
