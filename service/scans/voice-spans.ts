import type { TimeSpan } from '../../common/films/documentary.ts';

/** Of loudness in decibels, where 0 is the loudest there is. */
export const LEVELS_A_SECOND = 100;

/** Wind or a full room is as loud as this, measured over a few seconds around. */
const QUIET_SHARE = 0.15;
const AROUND = 6;
/** A voice stands out from what is heard behind it by so much. */
const STANDS_OUT = 9;
const SILENCE = -60;

const LONGEST_PAUSE = 0.5;
const SHORTEST_SPAN = 0.25;
/** Before and after a word there is breath that belongs to it. */
const MARGIN = 0.15;
/** The recogniser remembers all it heard since the last pause, and a party has none. */
const LONGEST_SPAN = 20;

const inFrames = (seconds: number): number => Math.round(seconds * LEVELS_A_SECOND);

/** What a level must exceed to be a voice, for every second. */
const thresholdsOf = (levels: Float32Array): number[] =>
  Array.from({ length: Math.ceil(levels.length / LEVELS_A_SECOND) }, (_, second) => {
    const from = inFrames(Math.max(0, second - AROUND));
    const around = levels.slice(from, inFrames(second + AROUND)).sort();
    const behind = around[Math.floor(QUIET_SHARE * around.length)] ?? SILENCE;
    return Math.max(behind, SILENCE) + STANDS_OUT;
  });

/** Cuts what goes on without a pause where it is quietest. */
const divide = (levels: Float32Array, from: number, to: number): [number, number][] => {
  const longest = inFrames(LONGEST_SPAN);
  if (to - from <= longest) return [[from, to]];
  let cut = from + longest / 2;
  for (let at = cut; at < from + longest; at++)
    if ((levels[at] as number) < (levels[cut] as number)) cut = at;
  return [[from, cut], ...divide(levels, cut, to)];
};

/** Where someone speaks. */
export const findVoices = (levels: Float32Array): TimeSpan[] => {
  const thresholds = thresholdsOf(levels);
  const spans: [number, number][] = [];
  for (const [at, level] of levels.entries()) {
    if (level < (thresholds[Math.floor(at / LEVELS_A_SECOND)] ?? 0)) continue;
    const open = spans.at(-1);
    if (open && at - open[1] <= inFrames(LONGEST_PAUSE)) open[1] = at + 1;
    else spans.push([at, at + 1]);
  }
  return spans
    .filter(([from, to]) => to - from >= inFrames(SHORTEST_SPAN))
    .flatMap(([from, to]) =>
      divide(levels, Math.max(0, from - inFrames(MARGIN)), to + inFrames(MARGIN)),
    )
    .map(([from, to]) => ({
      start: from / LEVELS_A_SECOND,
      end: Math.min(to, levels.length) / LEVELS_A_SECOND,
    }));
};
