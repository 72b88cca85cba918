import { ffmpegTime } from './ffmpeg-time.ts';

/** What camcorders write as a stream, without an index: FFmpeg finds a picture behind the moment. */
export const isStream = (file: string): boolean => /\.(?:m2?)?ts$/i.test(file);

/** Longer than from one picture that stands for itself to the next. */
const LEAD = 5;

/** From which second on a clip is read so that its picture at a later one is found. */
export const entryTo = (file: string, seconds: number): number =>
  // Whole seconds lie on every clock: no frame is lost by rounding.
  isStream(file) ? Math.max(0, Math.floor(seconds - LEAD)) : seconds;

/**
 * For a stream that is read from its beginning: without a shift, however small, FFmpeg would count
 * from its first picture, and from its sound, which begins earlier, everywhere else.
 */
export const FROM_START = ['-itsoffset', '0.000001'];

/**
 * FFmpeg's options in front of a file that is heard from a moment on. Beside a picture that begins
 * later, FFmpeg would enter there, and leave out what is heard before.
 */
export const enterSound = (seconds: number): string[] => [
  ...['-vn', ...FROM_START, '-ss', ffmpegTime(seconds)],
];

export interface ClipEntry {
  /** FFmpeg's options in front of the clip. */
  options: string[];
  /** The clip's second from which on it is read. */
  from: number;
  /** Seconds that are read before the moment. */
  lead: number;
}

export const enterClip = (file: string, seconds: number): ClipEntry => {
  const from = entryTo(file, seconds);
  const isWhole = from === 0 && isStream(file);
  const options = isWhole ? FROM_START : ['-ss', ffmpegTime(from)];
  return { options, from, lead: seconds - from };
};

/** Longer than from one picture of a camera to the next. */
const PICTURE_BEFORE = 0.1;

/**
 * For a shot: players and editors show at its moment the picture that stands then, which began before
 * it, where FFmpeg enters a clip at the next one.
 */
export const enterShot = (file: string, seconds: number): ClipEntry => {
  const before = Math.max(0, seconds - PICTURE_BEFORE);
  const entry = enterClip(file, before);
  return { ...entry, lead: entry.lead + seconds - before };
};
