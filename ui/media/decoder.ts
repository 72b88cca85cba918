import type { Bytes } from '../../common/bridge/media.ts';
import type { DecodeRequest, DecoderAnswer, DecoderMessage } from './decoding-worker.ts';
import DecodingWorker from './decoding-worker.ts?worker&inline';
import type { Mp4VideoTrack } from './mp4-track.ts';
import { decodingStart, sampleSize, sampleTimestamp } from './samples.ts';

/** Receives the picture and has to release it. */
type OnPicture = (sample: number, bitmap: ImageBitmap) => void;

export interface Decode {
  /** Settles when the last picture came, or none will come any more. */
  done: Promise<void>;
  cancel: () => void;
}

interface DecodeOrder {
  track: Mp4VideoTrack;
  /** The first sample and the one after the last; `bytes` holds all of them. */
  from: number;
  to: number;
  bytes: Bytes;
  /** Of the pictures. */
  width: number;
  isWanted?: (sample: number) => boolean;
}

const verdicts = new Map<string, Promise<boolean>>();
const running = new Map<number, { onPicture: OnPicture; end: () => void }>();
let worker: Worker | null = null;
let lastId = 0;

const configurationOf = ({ codec, description }: Mp4VideoTrack): VideoDecoderConfig => ({
  codec,
  description,
});

export const hasVideoDecoder = (): boolean => 'VideoDecoder' in globalThis;

/** Asked once per codec for the life of the page. */
export const isCodecSupported = (track: Mp4VideoTrack): Promise<boolean> => {
  const known = verdicts.get(track.codec);
  if (known) return known;
  const verdict = (async () => {
    const answer = await VideoDecoder.isConfigSupported(configurationOf(track));
    return answer.supported === true;
  })().catch(() => false);
  verdicts.set(track.codec, verdict);
  return verdict;
};

const receive = ({ data }: MessageEvent<DecoderAnswer>): void => {
  const decode = running.get(data.id);
  if (!('bitmap' in data)) decode?.end();
  else if (decode) decode.onPicture(data.sample, data.bitmap);
  else data.bitmap.close();
};

const startWorker = (): Worker => {
  const started = new DecodingWorker();
  started.addEventListener('message', receive);
  started.addEventListener('error', () => {
    worker = null;
    for (const { end } of [...running.values()]) end();
  });
  return started;
};

const post = (message: DecoderMessage, transfer: Transferable[] = []): void => {
  worker ??= startWorker();
  worker.postMessage(message, transfer);
};

const heightFor = ({ codedWidth, codedHeight }: Mp4VideoTrack, width: number): number => {
  const aspect = codedWidth && codedHeight ? codedHeight / codedWidth : 9 / 16;
  return Math.max(2, Math.round((width * aspect) / 2) * 2);
};

/** Decodes samples from a key frame on and hands over small pictures of them. */
export const decodeSamples = (
  { track, from, to, bytes, width, isWanted = () => true }: DecodeOrder,
  onPicture: OnPicture,
): Decode => {
  const id = ++lastId;
  const spanStart = track.offsets[from] ?? 0;
  const samples: DecodeRequest['samples'] = [];
  for (let sample = from; sample < to; sample++) {
    // Pictures that also refer to the group in front would end the decoder.
    if (decodingStart(track, sample) < from) continue;
    const start = (track.offsets[sample] ?? 0) - spanStart;
    samples.push({
      sample,
      type: track.sync[sample] ? 'key' : 'delta',
      timestamp: sampleTimestamp(track, sample),
      start,
      end: start + sampleSize(track, sample),
      wanted: isWanted(sample),
    });
  }
  let end = () => {};
  const done = new Promise<void>((resolve) => {
    end = () => {
      running.delete(id);
      resolve();
    };
  });
  running.set(id, { onPicture, end });
  const configuration = configurationOf(track);
  const height = heightFor(track, width);
  post({ id, configuration, width, height, bytes, samples }, [bytes.buffer]);
  return {
    done,
    cancel: () => {
      if (!running.has(id)) return;
      end();
      post({ cancel: id });
    },
  };
};
