import type { DraftLiveSound } from '../../common/bridge/renders.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { LOST_AFTER_MS, readStreams, readVersion, type SourceVersion } from './sources.ts';
import { veloranTimelineHash } from './timeline-cache.ts';

/** Keeps what is loud from breaking, and leaves the rest as it is, in time and level. */
export const LIMITER = 'alimiter=limit=0.95:level=disabled:latency=1';

/** One channel sounds from both sides as loud as it is, as it does where the song is edited. */
export const IN_STEREO =
  'aformat=sample_fmts=fltp:channel_layouts=stereo|mono,pan=stereo|FL=FL+FC|FR=FR+FC';

export interface FilmSound {
  song: SourceVersion;
  /** The song falls silent here. */
  songSeconds: number;
  /** The whole film. */
  seconds: number;
  /** Whether silence follows a song that is shorter than the film. */
  isFilledUp: boolean;
  live: LivePiece[];
}

interface LivePiece {
  source: SourceVersion;
  /** Seconds of the source. */
  from: number;
  length: number;
  /** Seconds of the film. */
  at: number;
  fadeIn: number;
  fadeOut: number;
}

const usablePiece = async (sound: DraftLiveSound): Promise<LivePiece[]> => {
  const { path, inSec: from, outSec, tlStartSec: at, fadeInSec = 0, fadeOutSec = 0 } = sound;
  const length = outSec - from;
  if (!(length > 0 && at >= 0)) return [];
  const found = await readStreams(path).catch(() => null);
  if (!found?.streams.some(({ codec_type }) => codec_type === 'audio')) return [];
  const fadeIn = Math.min(fadeInSec, length / 2);
  const fadeOut = Math.min(fadeOutSec, length / 2);
  return [{ source: found.version, from, length, at, fadeIn, fadeOut }];
};

interface SoundRequest {
  songPath: string;
  songSeconds: number;
  seconds: number;
  hasEnding: boolean;
  liveAudio?: DraftLiveSound[];
}

/** Live sound whose file is gone is left out. */
export const planSound = async (request: SoundRequest): Promise<FilmSound> => {
  const { songPath, songSeconds, seconds, hasEnding, liveAudio = [] } = request;
  const song = await readVersion(songPath).catch(() => {
    throw new Error('Music file is unavailable');
  });
  const live = (await Promise.all(liveAudio.map(usablePiece))).flat();
  return { song, songSeconds, seconds, isFilledUp: hasEnding || live.length > 0, live };
};

export const soundKey = (sound: FilmSound): string => veloranTimelineHash({ version: 1, sound });

const fade = (way: 'in' | 'out', start: number, seconds: number): string =>
  seconds > 0 ? `,afade=t=${way}:st=${start}:d=${seconds}` : '';

const placePiece = ({ length, at, fadeIn, fadeOut }: LivePiece, index: number): string => {
  const fades = fade('in', 0, fadeIn) + fade('out', length - fadeOut, fadeOut);
  const delay = `adelay=${Math.round(at * 1000)}:all=1`;
  return `[${index + 1}:a:0]asetpts=PTS-STARTPTS,${IN_STEREO}${fades},${delay}[live${index}]`;
};

/** The song, with the day's own sound over it. */
const soundGraph = ({ songSeconds, seconds, isFilledUp, live }: FilmSound): string => {
  const heard = `[0:a:0]atrim=0:${songSeconds},asetpts=PTS-STARTPTS,${IN_STEREO}`;
  const song = `${heard}${isFilledUp ? ',apad' : ''}`;
  if (live.length === 0) return `${song},atrim=0:${seconds}[sound]`;
  const labels = live.map((_, index) => `[live${index}]`).join('');
  const mix = `amix=inputs=${live.length + 1}:duration=longest:normalize=0,${LIMITER}`;
  const pieces = live.map(placePiece);
  return [`${song}[song]`, ...pieces, `[song]${labels}${mix},atrim=0:${seconds}[sound]`].join(';');
};

export const renderSound = async (
  sound: FilmSound,
  target: string,
  onProgress?: (fraction: number) => void,
): Promise<void> => {
  const pieces = sound.live.map(({ source, from, length }) => ({
    options: ['-ss', String(from), '-t', String(length)],
    file: source.path,
  }));
  await runFFmpeg({
    inputs: [{ file: sound.song.path }, ...pieces],
    output: ['-filter_complex', soundGraph(sound), '-map', '[sound]', '-c:a', 'aac', target],
    seconds: sound.seconds,
    onProgress,
    stallMs: LOST_AFTER_MS,
  });
};
