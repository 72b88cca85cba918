interface DocumentaryPlan {
  clips?: { ranges: { start: number; end: number }[] }[];
  music?: unknown;
}

interface BrollSelection {
  breaths?: { shots: { dur?: number; duration?: number }[] }[];
  overlays?: unknown[];
}

const sum = (values: number[]): number => values.reduce((total, value) => total + value, 0);

/** How much each pass of a documentary's build weighs, in seconds of media. */
export const documentaryWorkWeights = (
  { clips = [], music }: DocumentaryPlan,
  { breaths = [], overlays = [] }: BrollSelection,
  highlightDuration: number | undefined,
  fps = 25,
  { prepareOnly = false } = {},
): Record<string, number> => {
  const ranges = clips.flatMap((clip) => clip.ranges);
  const shots = breaths.flatMap((breath) => breath.shots);
  // The small part keeps a range of whole frames from gaining one by a rounding error.
  const rangeFrames = ranges.map(({ start, end }) => Math.ceil((end - start) * fps - 1e-9));
  const shotFrames = shots.map(({ dur, duration }) => Math.round((dur ?? duration ?? 0) * fps));
  const seconds = (frames: number[]) => sum(frames.map((count) => Math.max(1, count))) / fps;
  const speech = seconds(rangeFrames);
  const breath = seconds(shotFrames);
  const picture = speech + breath;
  const preparation = {
    speech,
    speechJoin: speech,
    breathShots: breath,
    breathJoin: breath > 0 ? picture : 0,
    coverage: overlays.length > 0 ? picture : 0,
  };
  if (prepareOnly) return preparation;
  return {
    ...preparation,
    sound: music ? picture * 0.02 : 0,
    join: Number.isFinite(highlightDuration) ? picture + Number(highlightDuration) : 0,
    verify: 0.04,
  };
};
