/** More than an index takes for a frame of picture, and for a second of sound. */
const [FRAME_BYTES, SOUND_BYTES] = [40, 1500];

/**
 * Puts a film's index at its beginning, as browsers need it, in room that is kept for it. `+faststart`
 * moves all of a finished film for that: on a drive for 20 GB that takes a quarter of an hour.
 */
export const indexFirst = (seconds: number, fps: number): string[] => [
  ...['-moov_size', String(65_536 + Math.ceil(seconds * (fps * FRAME_BYTES + SOUND_BYTES)))],
];
