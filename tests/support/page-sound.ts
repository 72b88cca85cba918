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

const level = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);

/** Where in the samples a part of the other sound is found best, at so many from a place at most. */
const find = (part: Float32Array, samples: Float32Array, near: number, reach: number): number => {
  let [best, place] = [Number.NEGATIVE_INFINITY, near];
  const last = Math.min(near + reach, samples.length - part.length);
  for (let start = Math.max(0, near - reach); start <= last; start++) {
    let likeness = 0;
    for (let at = 0; at < part.length; at++)
      likeness += (part[at] as number) * (samples[start + at] as number);
    if (likeness > best) [best, place] = [likeness, start];
  }
  return place;
};

/** Lays what was played, from about a time on, over what it should be, and tells where they differ. */
export const compareSounds = (played: Sound, wanted: Sound, from: number): Difference[] => {
  const { rate, channels } = played;
  const size = Math.round(WINDOW * rate);
  const first = Math.min(
    ...channels
      .map((samples) => samples.findIndex((sample) => Math.abs(sample) > SILENCE))
      .filter((at) => at >= 0),
  );
  // A player may leave out its very first moment.
  const start = first + size;
  const loudest = channels.map((samples) => level(samples.subarray(start, start + size)));
  const side = (loudest[0] ?? 0) > (loudest[1] ?? 0) ? 0 : 1;
  const opening = channels[side].subarray(start, start + size);
  const shift =
    find(opening, wanted.channels[side], Math.round(from * rate) + size, 4 * size) - start;

  return channels.flatMap((samples, channel) => {
    const other = wanted.channels[channel] as Float32Array;
    const count = Math.floor((samples.length - start) / size) - 1;
    return Array.from({ length: count }, (_, index) => start + index * size).flatMap((at) => {
      const part = samples.subarray(at, at + size);
      const own = at + shift;
      const wantedLevel = level(other.subarray(own, own + size));
      if (wantedLevel < SILENCE && level(part) < SILENCE) return [];
      return {
        time: own / rate,
        late: (own - find(part, other, own, size)) / rate,
        louder: 20 * Math.log10(level(part) / wantedLevel),
      };
    });
  });
};
