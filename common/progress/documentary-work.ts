import { FILM_FPS } from '../films/frame-rate.ts';

interface DocumentaryPlan {
  clips?: { ranges: { start: number; end: number }[] }[];
}

interface Shot {
  dur?: number;
  duration?: number;
}

interface BrollSelection {
  breaths?: { shots: Shot[] }[];
  overlays?: Shot[];
}

const sum = (values: number[]): number => values.reduce((total, value) => total + value, 0);

/** Joining what is rendered, of the work that rendering it is. */
const LIGHT = 0.02;

/** How much each pass of a documentary's build weighs, in seconds of media. */
export const documentaryWorkWeights = (
  { clips = [] }: DocumentaryPlan,
  { breaths = [], overlays = [] }: BrollSelection,
  fps = FILM_FPS,
): Record<string, number> => {
  const ranges = clips.flatMap((clip) => clip.ranges);
  const framesOf = ({ dur, duration }: Shot) => Math.round((dur ?? duration ?? 0) * fps);
  // The small part keeps a range of whole frames from gaining one by a rounding error.
  const rangeFrames = ranges.map(({ start, end }) => Math.ceil((end - start) * fps - 1e-9));
  const seconds = (frames: number[]) => sum(frames.map((count) => Math.max(1, count))) / fps;
  const speech = seconds(rangeFrames);
  const broll = seconds([...breaths.flatMap(({ shots }) => shots), ...overlays].map(framesOf));
  return { speech, broll, speechJoin: (speech + broll) * LIGHT };
};
