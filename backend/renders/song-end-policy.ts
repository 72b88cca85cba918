import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { silenceEvents } from '../tools/silence-log.ts';

/** A film ends on its song: where picture and sound stop, and whether the cuts agree with it. */

/** A silence that ends this close to the end of a scan is taken for its tail. */
const TAIL_SECONDS = 0.12;
const SHORTEST_CUT = 0.039999;

const toMilliseconds = (seconds: number): number => Math.round(seconds * 1000) / 1000;

/** Seconds of silence at the end of what a scan heard. */
export const parseTrailingSilence = (log: string, duration: number): number => {
  const heard = Math.max(0, Number(duration) || 0);
  const events = silenceEvents(log);
  const starts = events.filter(({ isStart }) => isStart);
  const ends = events.filter(({ isStart }) => !isStart);
  const lastStart = starts.at(-1);
  const lastEnd = ends.at(-1);
  const isOpen = starts.length > ends.length;
  if (!lastStart || !(isOpen || (lastEnd && lastEnd.time >= heard - TAIL_SECONDS))) return 0;
  return toMilliseconds(Math.max(0, heard - lastStart.time));
};

/** The latest cut after which the screen is black for a fitting time until the sound ends. */
export const chooseSongVideoEnd = (
  boundaries: number[],
  audioEnd: number,
  shortestBlack = 0.5,
  longestBlack = 4,
): number | null => {
  const earliest = Math.max(0, audioEnd - longestBlack);
  const latest = audioEnd - shortestBlack;
  const fitting = boundaries.filter((time) => time >= earliest && time <= latest);
  return fitting.length > 0 ? Math.max(...fitting) : null;
};

export interface SongEndPlan {
  audioEnd: number;
  videoEnd: number;
  outputEnd: number;
  trimAudio: boolean;
  postSilence: number;
}

export const buildSongEndPlan = (song: {
  cutDurations: number[];
  totalDuration: number;
  trailingSilence: number;
}): SongEndPlan | null => {
  const total = Math.max(0, song.totalDuration);
  let cutsEnd = 0;
  const boundaries = song.cutDurations.map((duration) => {
    const start = cutsEnd;
    cutsEnd += Math.max(0, duration);
    return start;
  });
  const silence = Math.max(0, song.trailingSilence);
  const trimAudio = silence >= 1;
  const audioEnd = trimAudio ? Math.max(0, total - silence) : total;
  const videoEnd = chooseSongVideoEnd(boundaries, audioEnd);
  if (videoEnd === null || cutsEnd < audioEnd - TAIL_SECONDS) return null;
  const postSilence = trimAudio ? 0.5 : 0;
  return { audioEnd, videoEnd, outputEnd: audioEnd + postSilence, trimAudio, postSilence };
};

/** The ending that the service planned with a song's cut map, in seconds of film time. */
export interface SavedSongEnding {
  schema: unknown;
  fps: unknown;
  /** Black from here on. */
  video_end: unknown;
  /** Silent from here on. */
  audio_end: unknown;
  output_end: unknown;
  /** Where the picture is black because the song pauses. */
  join_blackouts?: unknown;
}

/** Frames of the film. */
export interface FrameRange {
  start: number;
  end: number;
}

export interface PlannedEnding {
  videoEnd: number;
  audioEnd: number;
  outputEnd: number;
  /** Where the picture is black because the song pauses. */
  pauses: FrameRange[];
  /** Goes behind the picture's other filters. */
  blackFilter?: string;
}

const joinBlackouts = (stored: unknown, videoEnd: number): { start: number; end: number }[] => {
  const blackouts = stored ?? [];
  const isRange = (range: { start?: unknown; end?: unknown } | null) =>
    Number.isFinite(range?.start) &&
    Number.isFinite(range?.end) &&
    Number(range?.start) >= 0 &&
    Number(range?.end) > Number(range?.start) &&
    Number(range?.end) <= videoEnd;
  if (!Array.isArray(blackouts) || !blackouts.every(isRange))
    throw new Error('Invalid song join silence');
  return blackouts;
};

/** Frames for which a shot would come back between a pause and the next cut: nobody could tell what it is. */
const MOST_LEFT = FILM_FPS / 2;

/** The frames that begin within a pause; one that ends shortly before a cut lasts until it. */
const pauseFrames = (
  { start, end }: { start: number; end: number },
  cuts: number[],
): FrameRange => {
  const frameAt = (seconds: number) => Math.ceil(seconds * FILM_FPS - 1e-6);
  const over = frameAt(end);
  const next = cuts.find((cut) => cut >= over) ?? over;
  return { start: frameAt(start), end: next - over < MOST_LEFT ? next : over };
};

/** Null without a saved ending; raises when the cuts are not those that it was planned for. */
export const resolvePlannedEnding = (
  ending: SavedSongEnding | null | undefined,
  cuts: { dur: number }[],
): PlannedEnding | null => {
  if (!ending) return null;
  const videoEnd = Number(ending.video_end);
  const audioEnd = Number(ending.audio_end);
  const outputEnd = Number(ending.output_end);
  let frames = 0;
  const cutFrames = cuts.map(({ dur }) => {
    frames += Math.round(dur * FILM_FPS);
    return frames;
  });
  const agrees =
    ending.schema === 1 &&
    ending.fps === FILM_FPS &&
    [videoEnd, audioEnd, outputEnd].every(Number.isFinite) &&
    videoEnd > 0 &&
    audioEnd >= videoEnd &&
    outputEnd >= audioEnd &&
    cuts.every(({ dur }) => Number.isFinite(dur) && dur >= SHORTEST_CUT) &&
    frames === Math.round(videoEnd * FILM_FPS);
  if (!agrees)
    throw new Error('The film cuts do not match the planned ending. Rebuild the song map.');

  const pauses = joinBlackouts(ending.join_blackouts, videoEnd)
    .map((pause) => pauseFrames(pause, cutFrames))
    .filter(({ start, end }) => end > start);
  const plan = { videoEnd, audioEnd, outputEnd, pauses };
  // Half a frame before each, where no rounding of a frame's time reaches.
  const timeOf = (frame: number) => (frame - 0.5) / FILM_FPS;
  const black = pauses.map(
    ({ start, end }) =>
      `,drawbox=x=0:y=0:w=iw:h=ih:color=black:t=fill:enable='between(t,${timeOf(start)},${timeOf(end)})'`,
  );
  return black.length > 0 ? { ...plan, blackFilter: black.join('') } : plan;
};
