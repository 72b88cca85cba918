import type { MulticamSegment, ReviewRange } from '../../common/films/multicam-cut.ts';
import type { AudioLane, VideoSlice } from '../../common/films/timeline-slices.ts';
import { envelopeBetween } from '../timelines/slices/gain-envelope.ts';

/** A party's own timeline: its rounds stand apart, so that each can be moved as a whole. */

const GAP_S = 1;
/** Sums of the same lengths may differ by less. */
const HAIR = 0.001;

/** In seconds of the film, where nothing stands between the rounds. */
const laterRounds = (segments: MulticamSegment[]): number[] => {
  const starts: number[] = [];
  let at = 0;
  let last: number | undefined;
  for (const { round = last, dur } of segments) {
    if (last !== undefined && round !== last) starts.push(at);
    last = round;
    at += dur;
  }
  return starts;
};

interface PartyFilm {
  videoSlices: VideoSlice[];
  audioLanes: AudioLane[];
  reviews: ReviewRange[];
}

export const withRoundsApart = (film: PartyFilm, segments: MulticamSegment[]): PartyFilm => {
  const starts = laterRounds(segments);
  const gapsBefore = (time: number): number =>
    GAP_S * starts.filter((start) => start < time).length;
  const startOf = (time: number): number => time + gapsBefore(time + HAIR);
  const endOf = (time: number): number => time + gapsBefore(time - HAIR);
  const move = <Piece extends VideoSlice | AudioLane>(piece: Piece): Piece => ({
    ...piece,
    tlStart: startOf(piece.tlStart),
    tlEnd: endOf(piece.tlEnd),
  });
  /** A microphone may run on from one round to the next. */
  const byRounds = (lane: AudioLane): AudioLane[] => {
    const { tlStart, tlEnd, srcIn, gainEnvelope = [] } = lane;
    const cuts = starts.filter((start) => start > tlStart + HAIR && start < tlEnd - HAIR);
    if (cuts.length === 0) return [lane];
    return [tlStart, ...cuts].map((from, index) => {
      const [skipped, until] = [from - tlStart, cuts[index] ?? tlEnd];
      const envelope = envelopeBetween(gainEnvelope, skipped, until - tlStart);
      const place = { tlStart: from, tlEnd: until, srcIn: srcIn + skipped };
      return { ...lane, ...place, gainEnvelope: envelope };
    });
  };
  return {
    videoSlices: film.videoSlices.map(move),
    audioLanes: film.audioLanes.flatMap(byRounds).map(move),
    reviews: film.reviews.map((review) => ({
      ...review,
      start: startOf(review.start),
      end: endOf(review.end),
    })),
  };
};
