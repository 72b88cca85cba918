/*
 * Turns a ceremony's cut into picture slices and audio lanes for an editor's timeline. The
 * segments are walked in order while their lengths add up to each one's place, and each is split
 * at the edges of the moments to review. The sound is laid out afterwards, because the rooms and
 * the main sound need the finished total. Pictures carry no sound of their own; the lanes bring
 * it.
 */
import type { ReviewRange } from '../../common/films/multicam-cut.ts';
import type { AudioLane, GainEnvelope, VideoSlice } from '../../common/films/timeline-slices.ts';
import { PREMIERE_LABELS } from '../timelines/full-movie/chapters.ts';
import type { SoundPiece } from '../tools/sound-track.ts';
import { type CeremonySound, mainSound, roomSound } from './ceremony-sound.ts';

/** A ceremony's cut as an editor has it: its cameras' files, and its sound below them. */

const ROOM_DB = -12;

/** The film has the tone of the room a little softer. */
const asSoftAsInFilm = ({ gain = 1 }: SoundPiece): GainEnvelope => [
  { time: 0, gain: gain / 10 ** (ROOM_DB / 20) },
];

const REVIEW_LABEL = 'Rose';

/** A cut is split where a moment to look at begins or ends. */
const partsOf = (start: number, end: number, reviews: ReviewRange[]): [number, number][] => {
  const edges = reviews
    .flatMap((review) => [review.start, review.end])
    .filter((time) => time > start && time < end);
  // The set drops times that occur twice, which would make parts of no length. A cut from 10 to 20
  // with a review from 12 to 15 gives 10–12, 12–15 and 15–20.
  const times = [...new Set([start, ...edges, end])].sort((a, b) => a - b);
  return times.slice(1).map((until, index) => [times[index] as number, until]);
};

/**
 * A round's colour goes before the review's, so a reviewed part within a round is told only by its
 * reviewed flag. Rounds beyond the last label begin again with the first.
 */
const labelOf = (round: number | undefined, isReviewed: boolean): string | undefined =>
  round === undefined
    ? isReviewed
      ? REVIEW_LABEL
      : undefined
    : PREMIERE_LABELS[round % PREMIERE_LABELS.length];

const laneOf = (piece: SoundPiece, lane: Partial<AudioLane>): AudioLane => ({
  ...{ file: piece.file, tlStart: piece.start, tlEnd: piece.end, srcIn: piece.srcIn },
  ...lane,
});

export interface CeremonySlices {
  videoSlices: VideoSlice[];
  audioLanes: AudioLane[];
  /** Seconds. */
  total: number;
}

export const ceremonySlices = (
  sound: CeremonySound,
  reviews: ReviewRange[],
  fps: number,
): CeremonySlices => {
  const videoSlices: VideoSlice[] = [];
  let total = 0;
  for (const { src, in: start, dur, black, straighten, round } of sound.segments) {
    const at = total;
    // Counted before a segment can be skipped: a black one, or one without a file, leaves a gap
    // and the later ones keep their places.
    total += dur;
    const file = black ? null : sound.fileOf(src);
    if (!file) continue;
    for (const [from, to] of partsOf(at, total, reviews)) {
      // A part that rounds to no frame is left out: at 25 fps, 10.00 to 10.01 begins and ends at
      // frame 250.
      if (Math.round(from * fps) === Math.round(to * fps)) continue;
      // A review that only touches the part's edge does not count.
      const reviewed = reviews.some((review) => review.start < to && review.end > from);
      const label = labelOf(round, reviewed);
      // The source moves on with the part: a segment that starts at 100 in its file and at 10 in
      // the cut gives the part from 12 a srcIn of 102.
      videoSlices.push({
        ...{ file, tlStart: from, tlEnd: to, srcIn: start + from - at, reviewed },
        // Without a turn of its own a picture stands as its file says.
        rotation: straighten || null,
        ...(label && { label }),
        includeSourceAudio: false,
      });
    }
  }
  const rooms = (sound.sync.ambience ?? []).flatMap((name) => roomSound(sound, name, total));
  return {
    ...{ videoSlices, total },
    audioLanes: [
      ...mainSound(sound, total).map((piece) =>
        laneOf(piece, { gainDb: 0, trackRole: 'recorder' }),
      ),
      ...rooms.map((piece) =>
        laneOf(piece, {
          ...{ gainDb: ROOM_DB, gainEnvelope: asSoftAsInFilm(piece), trackRole: 'source' },
        }),
      ),
    ],
  };
};
