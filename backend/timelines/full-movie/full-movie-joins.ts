import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { AudioLane, GainEnvelope } from '../../../common/films/timeline-slices.ts';
import { linearRise } from '../slices/gain-envelope.ts';

/**
 * How the chapters of a whole film overlap: the same on an editor's timeline and in the rendered
 * film. The sound crosses over; the picture cuts hard, since a higher track hides the lower one.
 */

/** The longest overlap. */
export const FADE_SECONDS = 5;
/** Of every block so much stays clear of both its overlaps. */
const CLEAR_FRAMES = FILM_FPS;
/**
 * Each overlap takes a second and this share of a block at most: of a recording of twelve seconds
 * between two others only two would be seen.
 */
const MOST_SHARE = 2 / 15;

export interface JoinBlock {
  /** Seconds. */
  duration: number;
  chapterIndex: number;
  /** Seconds into the chapter; 0 if absent. */
  sourceStart?: number;
  /** Where in the chapter its next recording begins, perhaps between two frames. */
  sourceEnd?: number;
  /** It goes on with the take of the one before: the seconds that both filmed. */
  shared?: number;
  /** Seconds after which the block is black; its whole length if absent. */
  pictureEnd?: number;
}

/** A block in its place; all times in seconds, on whole frames. */
export interface JoinPlace {
  start: number;
  end: number;
  duration: number;
  /** Seconds that it shares with the one before. */
  fadeIn: number;
  /** Seconds that it shares with the next. */
  fadeOut: number;
  videoTrack: 0 | 1;
}

export type JoinSegment = JoinBlock & JoinPlace;

const clearOverlap = (frames: number): number =>
  Math.max(0, Math.floor((frames - CLEAR_FRAMES) / 2));

const longestOverlap = (frames: number): number =>
  Math.min(
    FADE_SECONDS * FILM_FPS,
    clearOverlap(frames),
    FILM_FPS + Math.floor(frames * MOST_SHARE),
  );

/** Of the black in which a song ends. */
const blackFrames = ({ duration, pictureEnd = duration }: JoinBlock): number =>
  Math.max(0, Math.ceil((duration - pictureEnd) * FILM_FPS));

export const planJoins = <Block extends JoinBlock>(blocks: Block[]): (Block & JoinPlace)[] => {
  const lengths = blocks.map(({ duration }) => Math.round(duration * FILM_FPS));
  if (!lengths.every((frames) => Number.isFinite(frames) && frames >= 1))
    throw new Error('A chapter has no readable duration.');
  const overlaps = lengths.map((frames, index) => {
    const [before, last] = [lengths[index - 1], blocks[index - 1]];
    if (before === undefined || !last) return 0;
    const { shared } = blocks[index] ?? {};
    const upTo = (wanted: number) => Math.min(wanted, clearOverlap(before), clearOverlap(frames));
    // A camera begins a new file in the middle of a speech: its words would lie over each other.
    if (shared !== undefined) return upTo(Math.round(shared * FILM_FPS));
    // A short recording that began any later would let the black flash up before it.
    const most = Math.min(longestOverlap(before), longestOverlap(frames));
    return Math.max(most, upTo(Math.min(FADE_SECONDS * FILM_FPS, blackFrames(last))));
  });
  let cursor = 0;
  return blocks.map((block, index) => {
    const [frames = 0, overlap = 0] = [lengths[index], overlaps[index]];
    const start = cursor - overlap;
    cursor = start + frames;
    return {
      ...block,
      start: start / FILM_FPS,
      end: cursor / FILM_FPS,
      duration: frames / FILM_FPS,
      fadeIn: overlap / FILM_FPS,
      fadeOut: (overlaps[index + 1] ?? 0) / FILM_FPS,
      videoTrack: blocks.length > 1 && index % 2 === 0 ? 1 : 0,
    };
  });
};

/** How a lane rises and falls at the joins of its segment; undefined where it touches none. */
export const audioEnvelope = (
  { tlStart, tlEnd }: Pick<AudioLane, 'tlStart' | 'tlEnd'>,
  { start, end, fadeIn, fadeOut }: JoinPlace,
): GainEnvelope | undefined => {
  const isIncoming = fadeIn > 0 && tlStart < start + fadeIn;
  const isOutgoing = fadeOut > 0 && tlEnd > end - fadeOut;
  if (!isIncoming && !isOutgoing) return undefined;
  const bends = [
    tlStart,
    ...(isIncoming ? [start + fadeIn] : []),
    ...(isOutgoing ? [end - fadeOut] : []),
    tlEnd,
  ];
  const times = [...new Set(bends)].filter((time) => time >= tlStart && time <= tlEnd);
  return times
    .sort((a, b) => a - b)
    .map((time) => ({
      time: time - tlStart,
      gain:
        (isIncoming ? linearRise(time - start, fadeIn) : 1) *
        (isOutgoing ? linearRise(end - time, fadeOut) : 1),
    }));
};

/**
 * What is seen of each segment, in its own seconds. The higher track hides the lower one for as long
 * as it has a picture: nobody sees the black in which a song ends once the next chapter is heard.
 */
export const visibleRanges = (segments: JoinSegment[]): { start: number; end: number }[] => {
  const cuts = segments.map(({ start, end, pictureEnd = end - start }, index) => {
    const next = segments[index + 1];
    if (!next || next.videoTrack === 1) return next?.start ?? end;
    return Math.min(end, Math.max(next.start, start + pictureEnd));
  });
  const onFrame = (seconds: number) => Math.round(seconds * FILM_FPS) / FILM_FPS;
  return segments.map(({ start }, index) => ({
    start: onFrame((cuts[index - 1] ?? start) - start),
    end: onFrame((cuts[index] ?? start) - start),
  }));
};
