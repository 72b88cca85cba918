import { element } from '../timeline-text.ts';
import type { Source } from './resources.ts';
import { framesOf, frameTime, type Rational, secondsOf } from './times.ts';

/** What a piece plays of its source. */
export interface SourceSpan {
  /** On the piece's own clock, in frames of the source. */
  start: number;
  /** In frames of the sequence; less than was asked for where the source ends before. */
  length: number;
  /** Empty at normal speed. */
  timeMap: string;
}

const HAIR = 1e-6;

/** Keeps a piece within its source: no editor takes one that passes the last frame. */
const fitted = (
  wanted: number,
  length: number,
  available: number,
  sourceFramesEach: number,
): Pick<SourceSpan, 'start' | 'length'> => {
  const latest = Math.floor(available - length * sourceFramesEach + HAIR);
  // Rounding can carry a piece that ends with its source over that end by less than a frame.
  const start = Math.max(
    0,
    Math.min(wanted, Math.max(latest, wanted - Math.ceil(sourceFramesEach))),
  );
  const most = Math.floor((available - start) / sourceFramesEach + HAIR);
  return { start, length: Math.max(0, Math.min(length, most)) };
};

/**
 * The clock of a piece with a speed of its own runs as fast as the sequence's: its time map tells
 * which time of the source each of its times shows.
 */
export const spanIn = (
  source: Source,
  sequence: Rational,
  piece: { srcIn: number; length: number; speed: number },
): SourceSpan => {
  const { rate, firstFrame } = source;
  const { speed } = piece;
  const sourceFramesEach = (speed * secondsOf(1, sequence)) / secondsOf(1, rate);
  const { start, length } = fitted(
    framesOf(piece.srcIn, rate),
    piece.length,
    source.length,
    sourceFramesEach,
  );
  if (speed === 1) return { start: firstFrame + start, length, timeMap: '' };

  const shown = secondsOf(firstFrame + start, rate);
  const seconds = secondsOf(length, sequence);
  const mapTo = (localEnd: number) => {
    const end = Math.ceil(localEnd / secondsOf(1, sequence) - HAIR);
    return { end, value: Math.max(1, framesOf(secondsOf(end, sequence) * speed, rate)) };
  };
  const tight = mapTo(shown / speed + seconds);
  // The first frame may move by half a frame, and the clip's end with it.
  const roomy = mapTo(shown / speed + seconds + secondsOf(1, rate));
  const last = firstFrame + source.length;
  const { end, value } =
    roomy.value <= last ? roomy : { ...tight, value: Math.min(last, tight.value) };
  // Whole frames change the speed by a hair, and with it the time at which the first frame shows.
  const localStart = (shown * secondsOf(end, sequence)) / secondsOf(value, rate);
  const latest = Math.floor(secondsOf(end - length, sequence) / secondsOf(1, rate) + HAIR);
  const point = (time: string, value: string) =>
    element('timept', { time, value, interp: 'linear' });
  return {
    start: Math.min(latest, framesOf(localStart, rate)),
    length,
    timeMap: element(
      'timeMap',
      {},
      point('0s', '0s'),
      point(frameTime(end, sequence), frameTime(value, rate)),
    ),
  };
};
