import type { Bytes } from '../../common/bridge/media.ts';
import { shrinkFrame } from './shrink-frame.ts';

/**
 * Decodes beside the page: making pictures of frames would hold it up where no graphics hardware
 * helps.
 */

export interface DecodeRequest {
  id: number;
  configuration: VideoDecoderConfig;
  /** Of the pictures. */
  width: number;
  height: number;
  bytes: Bytes;
  /** In decoding order. */
  samples: {
    sample: number;
    type: EncodedVideoChunkType;
    timestamp: number;
    start: number;
    end: number;
    /** Whether its picture is asked for, or only what others need of it. */
    wanted: boolean;
  }[];
}

export type DecoderMessage = DecodeRequest | { cancel: number };

/** Pictures as they are ready, then one message without a picture. */
export type DecoderAnswer = { id: number; sample: number; bitmap: ImageBitmap } | { id: number };

const CHUNKS_WAITING = 8;

const cancels = new Map<number, () => void>();

const answer = (message: DecoderAnswer, transfer: Transferable[] = []) =>
  postMessage(message, { transfer });

const decode = async (request: DecodeRequest): Promise<void> => {
  const { id, width, height } = request;
  const wanted = new Map<number, number>();
  for (const { sample, timestamp, wanted: isWanted } of request.samples) {
    if (isWanted) wanted.set(timestamp, sample);
  }

  let stopped = false;
  let stop = () => {};
  const stopping = new Promise<void>((resolve) => {
    stop = () => {
      stopped = true;
      resolve();
    };
  });
  cancels.set(id, stop);

  const deliver = async (frame: VideoFrame, sample: number) => {
    try {
      if (stopped) return;
      const bitmap = await shrinkFrame(frame, width, height);
      answer({ id, sample, bitmap }, [bitmap]);
    } catch {
      // The tile shows a neighbour of the frame instead.
    } finally {
      frame.close();
    }
  };

  let delivered = Promise.resolve();
  const decoder = new VideoDecoder({
    output: (frame) => {
      const sample = wanted.get(frame.timestamp);
      if (sample === undefined) frame.close();
      else delivered = delivered.then(() => deliver(frame, sample));
    },
    error: () => stop(),
  });
  try {
    decoder.configure(request.configuration);
    for (const { type, timestamp, start, end } of request.samples) {
      if (stopped) break;
      const data = request.bytes.subarray(start, end);
      decoder.decode(new EncodedVideoChunk({ type, timestamp, data }));
      // Decoded frames are large: only a few may wait until they are made small.
      await delivered;
      if (decoder.decodeQueueSize > CHUNKS_WAITING) {
        const taken = new Promise((resolve) => {
          decoder.addEventListener('dequeue', resolve, { once: true });
        });
        await Promise.race([taken, stopping]);
      }
    }
    if (!stopped) await Promise.race([decoder.flush(), stopping]);
  } catch {
    // What was decoded so far counts.
  }
  await delivered;
  if (decoder.state !== 'closed') decoder.close();
  cancels.delete(id);
  answer({ id });
};

addEventListener('message', ({ data }: MessageEvent<DecoderMessage>) => {
  if ('cancel' in data) cancels.get(data.cancel)?.();
  else void decode(data);
});
