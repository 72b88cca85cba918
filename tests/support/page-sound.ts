import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';

/** Both channels, each sample from -1 to 1. */
export interface Sound {
  rate: number;
  channels: [Float32Array, Float32Array];
}

const inStereo = (samples: Int16Array): Sound['channels'] => {
  const channelAt = (first: number) =>
    Float32Array.from({ length: samples.length >> 1 }, (_, at) => {
      return (samples[2 * at + first] ?? 0) / 32768;
    });
  return [channelAt(0), channelAt(1)];
};

/** Has each page that is opened from now on keep what it plays. */
export const keepSound = (page: Page) =>
  page.addInitScript(() => {
    const recorder = `registerProcessor('recorder', class extends AudioWorkletProcessor {
      samples = new Int16Array(sampleRate * 60 * 2);
      length = 0;
      constructor() {
        super();
        this.port.onmessage = () => {
          this.port.postMessage(this.samples.slice(0, this.length));
          this.length = 0;
        };
      }
      process([[left, right]]) {
        for (let at = 0; at < 128; at++) {
          this.samples[this.length++] = Math.max(-1, Math.min(1, left?.[at] ?? 0)) * 32767;
          this.samples[this.length++] = Math.max(-1, Math.min(1, right?.[at] ?? 0)) * 32767;
        }
        return true;
      }
    })`;
    const connect: (this: AudioNode, to: AudioNode) => AudioNode = AudioNode.prototype.connect;
    const recorders = new Map<BaseAudioContext, Promise<AudioWorkletNode>>();
    const record = async (context: BaseAudioContext) => {
      const url = URL.createObjectURL(new Blob([recorder], { type: 'text/javascript' }));
      await context.audioWorklet.addModule(url);
      const stereo = { channelCount: 2, channelCountMode: 'explicit' } as const;
      const node = new AudioWorkletNode(context, 'recorder', stereo);
      connect.call(node, context.destination);
      Object.assign(window, { recorder: node });
      return node;
    };
    AudioNode.prototype.connect = function (this: AudioNode, to: AudioNode) {
      const { context } = this;
      if (to === context.destination) {
        const recording = recorders.get(context) ?? record(context);
        recorders.set(context, recording);
        recording.then((node) => connect.call(this, node));
      }
      return connect.call(this, to);
    } as typeof AudioNode.prototype.connect;
  });

/** What the page played since it was asked last. */
export const takeSound = async (page: Page): Promise<Sound> => {
  const { rate, text } = await page.evaluate(async () => {
    const { port, context } = (window as unknown as { recorder: AudioWorkletNode }).recorder;
    const samples = await new Promise<Int16Array>((resolve) => {
      port.onmessage = ({ data }) => resolve(data);
      port.postMessage(null);
    });
    const file = new FileReader();
    await new Promise((resolve) => {
      file.onload = resolve;
      file.readAsDataURL(new Blob([samples as BlobPart]));
    });
    return { rate: context.sampleRate, text: String(file.result).split(',')[1] ?? '' };
  });
  const bytes = Uint8Array.from(Buffer.from(text, 'base64'));
  return { rate, channels: inStereo(new Int16Array(bytes.buffer)) };
};

export const readSound = (file: string, rate: number): Sound => {
  const format = ['-ar', String(rate), '-ac', '2', '-f', 's16le', '-'];
  const bytes = execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...format], {
    maxBuffer: 2 ** 28,
  });
  return { rate, channels: inStereo(new Int16Array(Uint8Array.from(bytes).buffer)) };
};

interface Difference {
  /** Seconds into the other sound. */
  time: number;
  /** Seconds that the sound comes late there, by what it holds. */
  late: number;
  /** Decibels that it is louder. */
  louder: number;
}

const WINDOW = 0.05;
/** Softer than this nobody hears a song beside another. */
const SILENCE = 0.002;
/** Seconds by which a song may end or fade before or after its time: nobody hears it. */
const UNHEARD = 0.01;
/** A player that got nothing to play for longer than this, in seconds, is not found again. */
const LONGEST_WAIT = 1;

const level = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);

const likeness = (part: Float32Array, samples: Float32Array, start: number): number => {
  let sum = 0;
  for (let at = 0; at < part.length; at++)
    sum += (part[at] as number) * (samples[start + at] as number);
  return sum;
};

/** Where in the samples a part of the other sound is found best, from one place to another. */
const find = (part: Float32Array, samples: Float32Array, first: number, last: number): number => {
  let [best, place] = [Number.NEGATIVE_INFINITY, first];
  const end = Math.min(last, samples.length - part.length);
  for (let start = Math.max(0, first); start <= end; start++) {
    const found = likeness(part, samples, start);
    if (found > best) [best, place] = [found, start];
  }
  return place;
};

/** Samples; most parts are found so near to where they should be. */
const NEAR = 20;

/** The same around a place, as far as the part is long. */
const findAround = (part: Float32Array, samples: Float32Array, place: number): number => {
  const near = find(part, samples, place - NEAR, place + NEAR);
  const own = level(part) * level(samples.subarray(near, near + part.length)) * part.length;
  if (likeness(part, samples, near) > own / 2) return near;
  return find(part, samples, place - part.length, place + part.length);
};

/** Decibels by which a part is louder than the sound is around a place. */
const louderThan = (samples: Float32Array, place: number, part: Float32Array, rate: number) => {
  const levels = [-UNHEARD, 0, UNHEARD].map((seconds) => {
    const start = Math.max(0, place + Math.round(seconds * rate));
    return level(samples.subarray(start, start + part.length));
  });
  const own = level(part);
  const nearest = Math.min(Math.max(own, Math.min(...levels)), Math.max(...levels));
  return own === nearest ? 0 : 20 * Math.log10(own / nearest);
};

export const isHeardRight = ({ late, louder }: Difference): boolean =>
  Math.abs(late) <= 0.02 && Math.abs(louder) <= 1;

/**
 * Lays what was played, from about a time on, over what it should be, and tells where they differ. Songs
 * that had to wait for the machine are laid anew from there on.
 */
export const compareSounds = (played: Sound, wanted: Sound, from: number): Difference[] => {
  const { rate, channels } = played;
  const size = Math.round(WINDOW * rate);
  const partAt = (side: 0 | 1, at: number) => channels[side].subarray(at, at + size);
  /** By the song that is heard best there. */
  const placeOf = (at: number, first: number, last: number): number => {
    const side = level(partAt(0, at)) > level(partAt(1, at)) ? 0 : 1;
    return find(partAt(side, at), wanted.channels[side], first, last);
  };
  const first = Math.min(
    ...channels
      .map((samples) => samples.findIndex((sample) => Math.abs(sample) > SILENCE))
      .filter((at) => at >= 0),
  );
  // A player may leave out its very first moment.
  const start = first + size;
  const near = Math.round(from * rate) + size;
  let shift = placeOf(start, near - 4 * size, near + 4 * size) - start;

  const differences: Difference[] = [];
  for (let at = start; at + 2 * size <= channels[0].length; at += size) {
    const own = at + shift;
    const found = ([0, 1] as const).flatMap((side) => {
      const part = partAt(side, at);
      const other = wanted.channels[side];
      const wantedLevel = level(other.subarray(own, own + size));
      if (wantedLevel < SILENCE && level(part) < SILENCE) return [];
      return {
        time: own / rate,
        late: (own - findAround(part, other, own)) / rate,
        louder: louderThan(other, own, part, rate),
      };
    });
    differences.push(...found);
    const next = at + size;
    if (found.every(isHeardRight) || level(partAt(0, next)) + level(partAt(1, next)) < SILENCE)
      continue;
    shift = placeOf(next, next + shift - LONGEST_WAIT * rate, next + shift + size) - next;
  }
  return differences;
};
