import { resolve } from 'node:path';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runOnMedia } from '../tools/run-on-media.ts';

interface ProbedStream {
  codec_type?: string;
  duration?: string;
  nb_frames?: string;
  avg_frame_rate?: string;
}

interface ProbedMedia {
  streams?: ProbedStream[];
  format?: { duration?: string };
}

/** FFprobe's choice of the first picture track. */
export const PICTURE = ['-select_streams', 'v:0'];

/** What FFprobe tells of a file; rejects when it tells nothing. */
export const probeMedia = async (
  path: string,
  selection: string[],
  timeoutMs: number,
): Promise<ProbedMedia> => {
  const { output } = await runOnMedia(
    getFFmpegPaths().ffprobe,
    ['-v', 'error', ...selection, '-of', 'json', resolve(path)],
    { timeoutMs },
  );
  return JSON.parse(output.toString('utf8'));
};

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
    const { streams, format } = await probeMedia(path, selection, timeoutMs);
    const stream = videoOnly && streams?.[0];
    return (stream && streamDuration(stream)) || positive(format?.duration);
  } catch {
    return 0;
  }
};
