import type { MulticamSegment } from '../../common/films/multicam-cut.ts';

/** A stretch of a microphone's file under the cut. */
export interface AmbienceLane {
  /** Seconds of the cut. */
  tlS: number;
  tlE: number;
  /** Seconds of the file. */
  srcIn: number;
}

const SAME_TIME = 0.00001;

/** Where a microphone is heard under segments that each have a time of their own. */
export const ambienceLanes = (
  segments: MulticamSegment[],
  offset: number | undefined,
  duration: number | undefined,
): AmbienceLane[] => {
  const lanes: AmbienceLane[] = [];
  if (typeof offset !== 'number' || typeof duration !== 'number') return lanes;
  let position = 0;
  for (const { dur, black, recIn } of segments) {
    const shift = position - (recIn ?? 0);
    position += dur;
    if (black || recIn === undefined) continue;
    const from = Math.max(recIn, offset);
    const to = Math.min(recIn + dur, offset + duration);
    if (!(to > from)) continue;
    const lane = { tlS: from + shift, tlE: to + shift, srcIn: from - offset };
    const last = lanes.at(-1);
    const goesOn =
      last &&
      Math.abs(last.tlE - lane.tlS) <= SAME_TIME &&
      Math.abs(last.srcIn + last.tlE - last.tlS - lane.srcIn) <= SAME_TIME;
    if (goesOn) last.tlE = lane.tlE;
    else lanes.push(lane);
  }
  return lanes;
};
