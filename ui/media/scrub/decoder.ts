/*
 * Sends compressed samples to one shared worker and hands the pictures that come back to whoever
 * ordered them. Each decode gets an id and an entry in `running`, then posts its start, its pieces
 * as they are read, and a finish. The entry decides whether a decode is alive: `end` removes it
 * and settles `done`, after which no more is read and late pictures are closed.
 */
import type { Bytes } from '../../../common/bridge/media.ts';
import { createMemory } from '../../../common/memory.ts';
import type { Mp4VideoTrack } from '../mp4/mp4-track.ts';
import {
  readableRanges,
  readSamples,
  type SampleRange,
  sampleSize,
  sampleTimestamp,
} from '../mp4/samples.ts';
import type { DecodePiece, DecoderAnswer, DecoderMessage } from './decoding-worker.ts';
import DecodingWorker from './decoding-worker.ts?worker&inline';

/** Receives the picture and has to release it. */
type OnPicture = (sample: number, bitmap: ImageBitmap) => void;

export interface Decode {
  /** Settles when the last picture came, or none will come any more. */
  done: Promise<void>;
  cancel: () => void;
}

interface DecodeOrder {
  path: string;
  track: Mp4VideoTrack;
  /** A key frame, and the sample after the last. */
  from: number;
  to: number;
  /** Of the pictures. */
  width: number;
  isWanted?: (sample: number) => boolean;
}

const verdicts = createMemory<boolean>();
const running = new Map<number, { onPicture: OnPicture; end: () => void }>();
let worker: Worker | null = null;
let lastId = 0;

const configurationOf = ({ codec, description }: Mp4VideoTrack): VideoDecoderConfig => ({
  codec,
  description,
});

export const hasVideoDecoder = (): boolean => 'VideoDecoder' in globalThis;

/** Asked once per codec for the life of the page. */
export const isCodecSupported = (track: Mp4VideoTrack): Promise<boolean> =>
  verdicts(track.codec, async () => {
    // An invalid configuration makes the call throw, as does a page without `VideoDecoder`; both
    // count as not supported.
    try {
      const { supported } = await VideoDecoder.isConfigSupported(configurationOf(track));
      return supported === true;
    } catch {
      return false;
    }
  });

const receive = ({ data }: MessageEvent<DecoderAnswer>): void => {
  const decode = running.get(data.id);
  // A message without a bitmap is the last of its decode. A picture that comes after the end has
  // no taker and would hold its memory unless closed here.
  if (!('bitmap' in data)) decode?.end();
  else if (decode) decode.onPicture(data.sample, data.bitmap);
  else data.bitmap.close();
};

const startWorker = (): Worker => {
  const started = new DecodingWorker();
  started.addEventListener('message', receive);
  // Running decodes settle without their remaining pictures instead of rejecting, and the next
  // post starts a new worker.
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

const heightFor = (track: Mp4VideoTrack, width: number): number => {
  const aspect = track.width && track.height ? track.height / track.width : 9 / 16;
  // Rounds to an even height of at least 2: 1920 × 800 at a width of 320 gives 133.3, which
  // becomes 134.
  return Math.max(2, Math.round((width * aspect) / 2) * 2);
};

const pieceOf = (
  { track, from: key, isWanted = () => true }: DecodeOrder,
  { from, to }: SampleRange,
  bytes: Bytes,
): DecodePiece => {
  const piece: DecodePiece = { bytes, samples: [] };
  const firstByte = track.offsets[from] ?? 0;
  for (let sample = from; sample < to; sample++) {
    // Shown before the key frame, it refers to the group in front and would end the decoder.
    if ((track.cts[sample] ?? 0) < (track.cts[key] ?? 0)) continue;
    // The worker gets only the bytes of this range, so places count from its first sample: byte
    // 1400 in a range from 1000 becomes 400.
    const offset = (track.offsets[sample] ?? 0) - firstByte;
    piece.samples.push({
      sample,
      type: track.sync[sample] ? 'key' : 'delta',
      timestamp: sampleTimestamp(track, sample),
      start: offset,
      end: offset + sampleSize(track, sample),
      wanted: isWanted(sample),
    });
  }
  return piece;
};

/** Decodes samples from a key frame on and hands over small pictures of them. */
export const decodeSamples = (order: DecodeOrder, onPicture: OnPicture): Decode => {
  const { path, track, from, to, width } = order;
  const id = ++lastId;
  let end = () => {};
  const done = new Promise<void>((resolve) => {
    // The promise runs this function at once, so `end` is the real one by the time it is put into
    // `running`.
    end = () => {
      running.delete(id);
      resolve();
    };
  });
  running.set(id, { onPicture, end });

  const feed = async () => {
    const height = heightFor(track, width);
    post({ id, start: { configuration: configurationOf(track), width, height } });
    for (const range of readableRanges(track, from, to)) {
      const bytes = await readSamples(path, track, range);
      if (!running.has(id)) return;
      // A failed read still goes on to the finish, so the worker delivers what it has and answers.
      if (!bytes) break;
      // The buffer moves to the worker and is empty here afterwards.
      post({ id, piece: pieceOf(order, range, bytes) }, [bytes.buffer]);
    }
    post({ id, finish: 'decoded' });
  };
  void feed();

  return {
    done,
    cancel: () => {
      if (!running.has(id)) return;
      // Ending first settles `done` without waiting for the worker to answer.
      end();
      post({ id, finish: 'stopped' });
    },
  };
};
