import { PICTURE, type ProbedStream, probeMedia } from '../tools/probe-media.ts';

const positive = (value: unknown): number => {
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : 0;
};

const streamDuration = (stream: ProbedStream): number => {
  const [frames, seconds] = (stream.avg_frame_rate ?? '0/1').split('/').map(Number);
  return (
    positive(stream.duration) ||
    positive((Number(stream.nb_frames) * Number(seconds)) / Number(frames))
  );
};

/**
 * Seconds, or 0 when they cannot be read; never rejects. With `videoOnly` the picture's own length
 * counts, so that a cut-off picture behind a complete sound track is noticed.
 */
export const probeMediaDurationSeconds = async (
  path: string,
  videoOnly = false,
  timeoutMs = 15_000,
): Promise<number> => {
  const selection = videoOnly
    ? [...PICTURE, '-show_entries', 'stream=duration,nb_frames,avg_frame_rate:format=duration']
    : ['-show_entries', 'format=duration'];
  try {
    const { streams, format } = await probeMedia(path, selection, { timeoutMs });
    const stream = videoOnly && streams[0];
    return (stream && streamDuration(stream)) || positive(format.duration);
  } catch {
    return 0;
  }
};
