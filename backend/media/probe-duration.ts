import { playbackRate } from '../tools/frame-rate.ts';
import { PICTURE, type ProbedMedia, type ProbedStream, probeMedia } from '../tools/probe-media.ts';

const PICTURE_TIMES =
  'stream=start_time,duration,nb_frames,avg_frame_rate:format=start_time,duration';

const positive = (value: unknown): number => {
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : 0;
};

const streamDuration = (stream: ProbedStream): number =>
  positive(stream.duration) || positive(Number(stream.nb_frames) / playbackRate(stream));

/** When the picture ends; it may start later than the sound. */
const pictureEnd = ({ streams: [picture], format }: ProbedMedia): number => {
  const duration = picture ? streamDuration(picture) : 0;
  const wait = positive(Number(picture?.start_time) - Number(format.start_time));
  return duration && duration + wait;
};

/**
 * Seconds, or 0 when they cannot be read; never rejects. With `videoOnly` the end of the picture
 * counts, so that a cut-off picture behind a complete sound track is noticed.
 */
export const probeMediaDurationSeconds = async (
  path: string,
  videoOnly = false,
  timeoutMs = 15_000,
): Promise<number> => {
  const selection = videoOnly
    ? [...PICTURE, '-show_entries', PICTURE_TIMES]
    : ['-show_entries', 'format=duration'];
  try {
    const media = await probeMedia(path, selection, { timeoutMs });
    return (videoOnly && pictureEnd(media)) || positive(media.format.duration);
  } catch {
    return 0;
  }
};
