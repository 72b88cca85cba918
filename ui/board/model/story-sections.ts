import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import { nearestTime } from '../../film/model/cut-joins.ts';

/** A part of the day where the film plays it; seconds of the film. */
export interface StorySection {
  id: string;
  start: number;
  end: number;
}

/** A boundary moves to a beat that is as near as this. */
const SNAP_SECONDS = 1.2;

export const storySections = (
  sections: Pick<Section, 'id' | 'start' | 'end'>[],
  length: number,
  beats: number[],
): StorySection[] => {
  const last = length > 0 ? length : Number.POSITIVE_INFINITY;
  const snap = (time: number): number => {
    const beat = time > 0 ? nearestTime(beats, time) : null;
    return beat !== null && Math.abs(beat - time) <= SNAP_SECONDS ? beat : time;
  };
  return sections
    .map(({ id, start = 0, end = last }) => ({ id: normalizeSectionId(id), start, end }))
    .sort((a, b) => a.start - b.start)
    .filter(({ start }) => start < last)
    .map(({ id, start, end }) => ({
      id,
      start: Math.max(0, snap(start)),
      end: Math.min(last, snap(end)),
    }))
    .filter(({ start, end }) => end > start && Number.isFinite(end));
};
