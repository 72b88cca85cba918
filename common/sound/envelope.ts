/** Values a second. */
export const ENVELOPE_RATE = 100;

/**
 * As FFmpeg's arguments: the sound that an envelope is measured from. Sound that begins after its
 * picture, or has holes, keeps its place.
 */
export const ENVELOPE_SOUND = [
  ...['-vn', '-af', 'aresample=async=1:first_pts=0'],
  ...['-ac', '1', '-ar', '8000', '-f', 's16le'],
];
const SAMPLES_IN_VALUE = 80;

/** How loud a recording is over time: the one thing by which recordings are compared. */
export const createEnvelope = () => {
  const values: number[] = [];
  let sum = 0;
  let samples = 0;
  /** The first half of a sample whose second half comes with the next chunk. */
  let half: number | null = null;

  const addSample = (low: number, high: number): void => {
    sum += Math.abs(((high << 24) >> 16) | low);
    if (++samples < SAMPLES_IN_VALUE) return;
    values.push(sum / SAMPLES_IN_VALUE);
    sum = 0;
    samples = 0;
  };

  return {
    /** Takes the sound as it streams in, cut anywhere. */
    add: (chunk: Uint8Array): void => {
      let at = 0;
      if (half !== null && chunk.length > 0) {
        addSample(half, chunk[at++] as number);
        half = null;
      }
      const end = chunk.length - ((chunk.length - at) % 2);
      for (; at < end; at += 2) addSample(chunk[at] as number, chunk[at + 1] as number);
      if (at < chunk.length) half = chunk[at] as number;
    },
    seconds: (): number => values.length / ENVELOPE_RATE,
    values: (): Float64Array => Float64Array.from(values),
  };
};
