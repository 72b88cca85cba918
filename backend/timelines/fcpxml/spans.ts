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

/** So many frames of a piece's own clock show so many of its source: both whole, and nearly the speed. */
interface Mapping {
  local: number;
  shown: number;
}

/** A speed of whole percents comes out even within so many frames. */
const EVEN_WITHIN = 100;

/** Reaches as far as the source does, at least over `needed` frames of the piece's clock. */
const mappingOf = (speed: number, available: number, needed: number): Mapping => {
  const most = Number.isFinite(available)
    ? Math.floor(available / speed + HAIR)
    : needed + EVEN_WITHIN;
  const missBy = (local: number) => Math.abs(local * speed - Math.round(local * speed));
  let local = Math.max(most, needed);
  for (let fewer = local; fewer >= needed && fewer > local - EVEN_WITHIN; fewer--)
    if (missBy(fewer) < missBy(local) - HAIR) local = fewer;
  return { local, shown: Math.max(1, Math.min(available, Math.round(local * speed))) };
};

/**
 * The clock of a piece with a speed of its own begins with its source and runs as fast as the
 * sequence's: a time map tells which frame of the source each of its frames shows.
 */
export const spanIn = (
  source: Source,
  sequence: Rational,
  piece: { srcIn: number; length: number; speed: number },
): SourceSpan => {
  const { rate, firstFrame } = source;
  const { speed } = piece;
  const localFramesEach = secondsOf(1, sequence) / secondsOf(1, rate);
  const { start, length } = fitted(
    // A slow piece's own clock can name places between the source's frames.
    speed === 1 ? framesOf(piece.srcIn, rate) : piece.srcIn / secondsOf(1, rate),
    piece.length,
    source.length,
    speed * localFramesEach,
  );
  if (speed === 1) return { start: firstFrame + start, length, timeMap: '' };

  const localLength = length * localFramesEach;
  const needed = Math.ceil(start / speed + localLength - HAIR);
  const { local, shown } = mappingOf(speed, source.length, needed);
  const latest = Math.floor(local - localLength + HAIR);
  const point = (time: number, value: number) =>
    element('timept', {
      time: frameTime(firstFrame + time, rate),
      value: frameTime(firstFrame + value, rate),
      interp: 'linear',
    });
  return {
    start: firstFrame + Math.min(latest, Math.round((start * local) / shown)),
    length,
    timeMap: element('timeMap', {}, point(0, 0), point(local, shown)),
  };
};
