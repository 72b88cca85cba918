import type { BuiltDocumentary } from '../../common/films/documentary.ts';
import { followEnvelope } from '../timelines/sources/raised-sound.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { EVEN_SPEECH, IN_STEREO, LIMITER } from '../tools/sound-filters.ts';
import { clipLevels } from './clip-levels.ts';
import { duckExpression } from './documentary-ducking.ts';
import { findSpeech } from './find-speech.ts';

/** Puts the film of speeches before the highlights: its music goes while their song comes. */

/** Grows whenever the same speeches would sound otherwise. */
export const MIX_VERSION = 2;
const RATE = 48_000;
export const LONGEST_FADE = 3;
const LONGEST_LOOP_FADE = 1.5;
const MOST_COPIES = 100;
/** Brings the music, as the voices, to one loudness all along. */
export const LOUDNESS = `loudnorm=I=-16:TP=-2:LRA=11,aresample=${RATE},aformat=channel_layouts=stereo`;

export interface JoinPlan {
  /** Of the documentary. */
  frames: number;
  /** Second at which the highlights begin. */
  boundary: number;
  /** Seconds in which one music takes over from the other. */
  fade: number;
  /** Seconds of both films. */
  duration: number;
}

export const joinPlan = (documentary: number, highlights: number, fps = 25): JoinPlan => {
  if (!(documentary > 0 && highlights > 0 && fps > 0)) throw new Error('Invalid join');
  const frames = Math.max(1, Math.round(documentary * fps));
  const boundary = frames / fps;
  const fade = Math.min(LONGEST_FADE, highlights / 2, boundary / 2);
  return { frames, boundary, fade, duration: boundary + highlights };
};

interface Highlights {
  /** What the filters call its picture and its sound. */
  video: string;
  audio: string;
  /** Seconds. */
  duration: number;
}

export interface DocumentaryJoin {
  inputs: MediaInput[];
  /** They end in `[v]` and `[a]`. */
  filters: string[];
  plan: JoinPlan;
}

/** Seconds of a music that can be heard; raises for any other file. */
export const musicLength = async (music: string): Promise<number> => {
  const { streams, format } = await probeMedia(music, ['-show_streams', '-show_format']);
  const hasSound = streams.some(({ codec_type }) => codec_type === 'audio');
  if (!hasSound) throw new Error('Missing video or music');
  const length = Number(format.duration);
  if (!(length > 0.1)) throw new Error('Music too short');
  return length;
};

/**
 * So many seconds of music, from its beginning, again and again, without a seam or a pause: an input for
 * each time, and the filters that join them.
 */
export const loopMusic = async (music: string, needed: number, firstInput = 0) => {
  const length = await musicLength(music);
  const fade = Math.min(LONGEST_LOOP_FADE, length / 4);
  const step = length - fade;
  const count = Math.max(1, Math.ceil((needed - fade) / step));
  if (count > MOST_COPIES) throw new Error('Music too short for this documentary');
  const copies = Array.from({ length: count }, (_, copy) => {
    const rise = `,afade=t=in:d=${fade}:curve=qsin,adelay=${Math.round(copy * step * RATE)}S:all=1`;
    const fall = `,afade=t=out:st=${step}:d=${fade}:curve=qsin`;
    const ends = (copy < count - 1 ? fall : '') + (copy > 0 ? rise : '');
    return `[${firstInput + copy}:a:0]aresample=${RATE},${IN_STEREO}${ends}[music${copy}]`;
  });
  const labels = copies.map((_, copy) => `[music${copy}]`).join('');
  const mix = `${labels}amix=inputs=${count}:normalize=0:duration=longest,atrim=duration=${needed}`;
  const inputs = Array.from({ length: count }, (): MediaInput => ({ file: music }));
  return { inputs, copies, mix };
};

/** The first of its inputs is the run's input of that number. */
export const prepareDocumentaryJoin = async (
  documentary: BuiltDocumentary,
  highlights: Highlights,
  { fps, firstInput }: { fps: number; firstInput: number },
): Promise<DocumentaryJoin> => {
  const { path = '', duration, plan: script } = documentary;
  const plan = joinPlan(duration, highlights.duration, fps);
  const levels = await clipLevels(documentary, fps);
  const { frames, boundary } = plan;
  const music = script?.music;
  const fade = music ? plan.fade : 0;
  const rise = fade > 0 ? `,afade=t=in:d=${fade}:curve=qsin` : '';
  const inStep = `aresample=${RATE},asetpts=PTS-STARTPTS`;
  const filters = [
    `[${firstInput}:v]setpts=PTS-STARTPTS,setsar=1,fps=${fps},trim=end_frame=${frames}[speeches]`,
    `[${highlights.video}]setpts=PTS-STARTPTS,setsar=1,fps=${fps},trim=duration=${highlights.duration}[film]`,
    '[speeches][film]concat=n=2:v=1:a=0[v]',
    `[${firstInput}:a]${inStep},${followEnvelope(levels)},${EVEN_SPEECH},${LOUDNESS},apad,atrim=duration=${boundary}[voice]`,
    `[${highlights.audio}]${inStep},apad,atrim=duration=${highlights.duration}${rise},adelay=${Math.round(boundary * RATE)}S:all=1[highlights]`,
  ];
  const inputs: MediaInput[] = [{ file: path }];
  if (music) {
    const needed = boundary + fade;
    const loop = await loopMusic(music, needed, firstInput + 1);
    const gain = duckExpression(await findSpeech(path, boundary, levels));
    const fades = [
      `afade=t=in:d=${Math.min(0.4, boundary / 4)}`,
      `afade=t=out:st=${boundary}:d=${fade}:curve=qsin`,
    ];
    filters.push(
      ...loop.copies,
      `${loop.mix},${LOUDNESS},volume='${gain}':eval=frame,${fades.join()}[bed]`,
    );
    inputs.push(...loop.inputs);
  }
  const voices = music ? '[voice][bed][highlights]' : '[voice][highlights]';
  const mix = `amix=inputs=${music ? 3 : 2}:normalize=0:duration=longest,${LIMITER}`;
  filters.push(`${voices}${mix},atrim=duration=${plan.duration}[a]`);
  return { inputs, filters, plan };
};
