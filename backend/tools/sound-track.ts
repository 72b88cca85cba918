import { enterSound } from './clip-entry.ts';
import { ffmpegTime } from './ffmpeg-time.ts';
import type { MediaInput } from './media-input.ts';
import { IN_STEREO } from './sound-filters.ts';

/** A piece of a recording in its place on a track; times in seconds. */
export interface SoundPiece {
  file: string;
  start: number;
  end: number;
  /** Source time at `start`. */
  srcIn: number;
  /** Source seconds played in one second of the track; 1 if absent. */
  speed?: number;
  /** A factor; 1 if absent. */
  gain?: number;
  /** Seconds in which it rises at its beginning and falls at its end; 0 if absent. */
  fade?: number;
}

const RATE = 48_000;

/** Lets a WAV file be longer than 4 GB, after four to six hours: to its readers it would else be cut off. */
export const LONG_WAVE = ['-rf64', 'auto'];

/** A WAV file that keeps all that was recorded. */
export const WHOLE_SOUND = ['-c:a', 'pcm_s24le', '-ar', String(RATE), '-ac', '2', ...LONG_WAVE];

/** Sound that begins after its file, or has holes, keeps its place beside the picture. */
export const IN_TIME = 'async=1:first_pts=0';

/**
 * Lets a sound play at another clock's speed. Sampled anew it stays exact, where a change of tempo
 * would shift words by up to 20 ms.
 */
const atSpeed = (speed: number): string[] => {
  // An hour of it is then wrong by less than a hundredth of a second.
  if (Math.abs(speed - 1) < 1e-6) return [];
  // Sample rates are whole numbers: one of these meets the speed, or nearly.
  const rates = Array.from({ length: 10_000 }, (_, index) => RATE + index);
  const missOf = (rate: number) => Math.abs(Math.round(rate * speed) / rate - speed);
  const best = rates.reduce((a, b) => (missOf(b) < missOf(a) ? b : a));
  return [`aresample=${best}`, `asetrate=${Math.round(best * speed)}`, `aresample=${RATE}`];
};

const fades = (length: number, seconds: number): string[] => {
  const edge = Math.min(seconds, length / 2);
  if (!(edge > 0)) return [];
  return [
    `afade=t=in:d=${edge.toFixed(3)}`,
    `afade=t=out:st=${(length - edge).toFixed(3)}:d=${edge.toFixed(3)}`,
  ];
};

export interface SoundTrack {
  inputs: MediaInput[];
  /** A graph that ends in the track's label. */
  graph: string;
}

/**
 * Lays pieces that follow each other on a track, with silence between them and up to its end. The
 * first of them is read from the run's input of that number.
 */
export const soundTrack = (
  pieces: SoundPiece[],
  seconds: number,
  { label = 'a', firstInput = 0 } = {},
): SoundTrack => {
  const chains: string[] = [];
  const add = (chain: string[], samples: number) => {
    const end = `atrim=end_sample=${samples}[${label}${chains.length}]`;
    if (samples > 0) chains.push([...chain, end].join());
  };
  let filled = 0;
  const fill = (until: number) => {
    add([`anullsrc=r=${RATE}:cl=stereo`, 'aformat=sample_fmts=fltp'], until - filled);
    filled = Math.max(filled, until);
  };
  for (const [index, piece] of pieces.entries()) {
    const { start, end, speed = 1, gain = 1, fade = 0 } = piece;
    fill(Math.round(start * RATE));
    const until = Math.round(end * RATE);
    const source = `[${firstInput + index}:a:0]aresample=${RATE}:${IN_TIME}`;
    const level = gain === 1 ? [] : [`volume=${gain}`];
    const chain = [source, IN_STEREO, ...atSpeed(speed), ...level, ...fades(end - start, fade)];
    add([...chain, 'apad'], until - filled);
    filled = until;
  }
  fill(Math.round(seconds * RATE));
  const labels = chains.map((_, index) => `[${label}${index}]`).join('');
  const inputs = pieces.map(({ file, start, end, srcIn, speed = 1 }) => ({
    file,
    options: [...enterSound(srcIn), '-t', ffmpegTime((end - start) * speed)],
  }));
  return {
    inputs,
    graph: [...chains, `${labels}concat=n=${chains.length}:v=0:a=1[${label}]`].join(';'),
  };
};

/** Tracks that are heard at once, as they were recorded: a graph that ends in [mix]. */
export const layeredSound = (layers: SoundPiece[][], seconds: number): SoundTrack => {
  const inputs: MediaInput[] = [];
  const graphs = layers.map((pieces, index) => {
    const track = soundTrack(pieces, seconds, { label: `t${index}x`, firstInput: inputs.length });
    inputs.push(...track.inputs);
    return track.graph;
  });
  const labels = layers.map((_, index) => `[t${index}x]`).join('');
  const mix = `${labels}amix=inputs=${layers.length}:normalize=0:duration=first`;
  return { inputs, graph: [...graphs, `${mix}[mix]`].join(';') };
};
