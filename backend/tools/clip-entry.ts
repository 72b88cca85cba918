import { ffmpegTime } from './ffmpeg-time.ts';

/** What camcorders write as a stream, without an index: FFmpeg finds a picture behind the moment. */
export const isStream = (file: string): boolean => /\.(?:m2?)?ts$/i.test(file);

/** Longer than from one picture that stands for itself to the next. */
const LEAD = 5;

/** From which second on a clip is read so that its picture at a later one is found. */
export const entryTo = (file: string, seconds: number): number =>
  // Whole seconds lie on every clock: no frame is lost by rounding.
  isStream(file) ? Math.max(0, Math.floor(seconds - LEAD)) : seconds;

export interface ClipEntry {
  /** FFmpeg's options in front of the clip. */
  options: string[];
  /** Seconds that are read before the moment. */
  lead: number;
}

export const enterClip = (file: string, seconds: number): ClipEntry => {
  const from = entryTo(file, seconds);
  return { options: ['-ss', ffmpegTime(from)], lead: seconds - from };
};
