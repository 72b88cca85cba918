import { playbackRate } from '../tools/frame-rate.ts';
import {
  PICTURE,
  type ProbedMedia,
  type ProbedStream,
  pictureWait,
  probeMedia,
} from '../tools/probe-media.ts';

const PICTURE_TIMES =
  'stream=start_time,duration,nb_frames,avg_frame_rate:stream_tags=DURATION:format=start_time,duration';

const positive = (value: unknown): number => {
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : 0;
};

const streamDuration = (stream: ProbedStream): number =>
  positive(stream.duration) || positive(Number(stream.nb_frames) / playbackRate(stream));

/** MKV and WebM tell, as a clock's time, when a track ends and not how long it is. */
const taggedEnd = ({ tags }: ProbedStream): number => {
  const [hours = 0, minutes = 0, seconds] = (tags?.DURATION ?? '').split(':').map(Number);
  return positive((hours * 60 + minutes) * 60 + Number(seconds));
};

/** When the picture ends; it may start later than the sound. */
const pictureEnd = ({ streams: [picture], format }: ProbedMedia): number => {
  if (!picture) return 0;
  const duration = streamDuration(picture);
  return duration ? duration + pictureWait(picture, format) : taggedEnd(picture);
};

/**
 * Seconds, or 0 when they cannot be read; never rejects. With `videoOnly` the end of the picture
 * counts, so that a cut-off picture behind a complete sound track is noticed.
 */
export const probeMediaDurationSeconds = async (
  path: string,
  videoOnly = false,
): Promise<number> => {
  const selection = videoOnly
    ? [...PICTURE, '-show_entries', PICTURE_TIMES]
    : ['-show_entries', 'format=duration'];
  try {
    const media = await probeMedia(path, selection);
    return (videoOnly && pictureEnd(media)) || positive(media.format.duration);
  } catch {
    return 0;
  }
};
