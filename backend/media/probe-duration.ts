import { resolve } from 'node:path';
import { getFFmpegPaths } from '../tools/ffmpeg.ts';
import { runOnMedia } from '../tools/run-on-media.ts';

interface ProbedStream {
  duration?: string;
  nb_frames?: string;
  avg_frame_rate?: string;
}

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
  const entries = videoOnly
    ? 'stream=duration,nb_frames,avg_frame_rate:format=duration'
    : 'format=duration';
  const streams = videoOnly ? ['-select_streams', 'v:0'] : [];
  try {
    const probe = await runOnMedia(
      getFFmpegPaths().ffprobe,
      ['-v', 'error', ...streams, '-show_entries', entries, '-of', 'json', resolve(path)],
      { timeoutMs },
    );
    const found = JSON.parse(probe.output.toString('utf8')) as {
      streams?: ProbedStream[];
      format?: { duration?: string };
    };
    const stream = videoOnly && found.streams?.[0];
    return (stream && streamDuration(stream)) || positive(found.format?.duration);
  } catch {
    return 0;
  }
};
