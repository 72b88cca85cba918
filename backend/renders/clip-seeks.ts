import type { RenderPlan } from '../../common/films/render-plan.ts';
import { entryTo, FROM_START, isStream } from '../tools/clip-entry.ts';

const REFERENCE = /\[\s*(\d+)\s*(?::[^\]]*)?\]/g;
const TRIMMED = /\[(\d+):v(?::0)?\]trim=start=(\d+(?:\.\d+)?)(?=[:,])/g;

/** Seconds in front of a cut from which on its clip is read. */
const LEAD = 2;

/** FFmpeg takes a stream that begins late for one whose clock jumped, and sets it back. */
const TRUSTED_CLOCK = ['-dts_delta_threshold', '1e6'];

/**
 * From where on a plan's clips need to be read, as FFmpeg's options by the inputs' places. Without
 * them it decodes an hour of ceremony for a shot at its end. The pictures keep their times, so that
 * the plan's cuts fall on the same frames.
 */
export const findSeeks = ({ filter_complex, map_v, map_a }: RenderPlan) => {
  const places = [...filter_complex.matchAll(REFERENCE)].map(([, place]) => place);
  // Whatever is used a second time may be needed from its start.
  for (const map of [map_v, map_a]) places.push(/^\d+/.exec(map ?? '')?.[0]);
  const seeks = new Map<number, number>();
  for (const [, place, start] of filter_complex.matchAll(TRIMMED))
    if (places.filter((used) => used === place).length === 1)
      seeks.set(Number(place), Number(start) - LEAD);
  return (place: number, file: string): string[] => {
    const from = entryTo(file, seeks.get(place) ?? 0);
    if (from <= 0) return isStream(file) ? FROM_START : [];
    const entry = ['-itsoffset', from.toFixed(3), '-ss', from.toFixed(3)];
    return isStream(file) ? [...TRUSTED_CLOCK, ...entry] : entry;
  };
};
