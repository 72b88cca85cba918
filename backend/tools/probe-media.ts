import { getFFmpegPaths } from './ffmpeg-paths.ts';
import { fileArguments } from './media-input.ts';
import { MediaToolError } from './media-tool-error.ts';
import { LOST_AFTER_MS } from './run-ffmpeg.ts';
import { type ProgramOptions, runProgram } from './run-program.ts';

/** Numbers come as text, and only those that were asked for. */
export interface ProbedStream {
  codec_type?: string;
  codec_name?: string;
  codec_tag_string?: string;
  width?: number;
  height?: number;
  start_time?: string;
  duration?: string;
  nb_frames?: string;
  avg_frame_rate?: string;
  r_frame_rate?: string;
  channels?: number;
  sample_rate?: string;
  /** A song's cover counts as a picture track. */
  disposition?: { attached_pic?: number };
  tags?: Record<string, string>;
  side_data_list?: { rotation?: number }[];
}

export interface ProbedMedia {
  streams: ProbedStream[];
  format: {
    format_name?: string;
    duration?: string;
    start_time?: string;
    /** Bytes of the file. */
    size?: string;
    tags?: Record<string, string>;
  };
  packets: { pts_time?: string; duration_time?: string }[];
}

/** Seconds: less is only the order in which a camera writes its pictures, of which none is missing. */
const SHORTEST_WAIT = 0.1;

/** By how many seconds a picture begins after its file: a track's length counts from its own beginning. */
export const pictureWait = (
  picture: Pick<ProbedStream, 'start_time'>,
  file: Pick<ProbedMedia['format'], 'start_time'>,
): number => {
  const wait = Number(picture.start_time) - Number(file.start_time);
  return wait > SHORTEST_WAIT ? wait : 0;
};

/** The choice of the first picture track. */
export const PICTURE = ['-select_streams', 'v:0'];

const MOST_OUTPUT = 64 * 1024 * 1024;

/** What FFprobe tells of a file; rejects when it cannot read it, or not in time. */
export const probeMedia = async (
  file: string,
  selection: string[],
  { maxOutput = MOST_OUTPUT, signal }: Pick<ProgramOptions, 'maxOutput' | 'signal'> = {},
): Promise<ProbedMedia> => {
  const input = fileArguments(file);
  const { output, ...ended } = await runProgram(
    getFFmpegPaths().ffprobe,
    ['-v', 'error', ...selection, '-of', 'json', ...input],
    { timeoutMs: LOST_AFTER_MS, signal, maxOutput },
  );
  signal?.throwIfAborted();
  if (ended.code !== 0) throw new MediaToolError('ffprobe', ended);
  return { streams: [], format: {}, packets: [], ...JSON.parse(output.toString('utf8')) };
};
