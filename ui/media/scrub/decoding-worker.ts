import type { Bytes } from '../../../common/bridge/media.ts';
import { shrinkFrame } from './shrink-frame.ts';

/**
 * Decodes beside the page: making pictures of frames would hold it up where no graphics hardware
 * helps.
 */

export interface DecodeStart {
  configuration: VideoDecoderConfig;
  /** Of the pictures. */
  width: number;
  height: number;
}

/** Samples in decoding order, with their places in the bytes. */
export interface DecodePiece {
  bytes: Bytes;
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

/** A start, pieces, and then the finish, which a stop brings at once. */
export type DecoderMessage = { id: number } & (
  | { start: DecodeStart }
  | { piece: DecodePiece }
  | { finish: 'decoded' | 'stopped' }
);

/** Pictures as they are ready, then one message without a picture. */
export type DecoderAnswer = { id: number; sample: number; bitmap: ImageBitmap } | { id: number };

interface Session {
  take: (piece: DecodePiece) => void;
  finish: () => void;
  stop: () => void;
}

const CHUNKS_WAITING = 8;

const sessions = new Map<number, Session>();

const answer = (message: DecoderAnswer, transfer: Transferable[] = []) =>
  postMessage(message, { transfer });

const openSession = (id: number, { configuration, width, height }: DecodeStart): Session => {
  /** Samples by the time that their frames carry. */
  const wanted = new Map<number, number>();
  let stopped = false;
  let stop = () => {};
  const stopping = new Promise<void>((resolve) => {
    stop = () => {
      stopped = true;
      resolve();
    };
  });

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

  const decode = async ({ bytes, samples }: DecodePiece) => {
    for (const { sample, type, timestamp, start, end, wanted: isWanted } of samples) {
      if (stopped) return;
      if (isWanted) wanted.set(timestamp, sample);
      const data = bytes.subarray(start, end);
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
  };

  const end = async () => {
    if (!stopped) await Promise.race([decoder.flush(), stopping]).catch(stop);
    await delivered;
    if (decoder.state !== 'closed') decoder.close();
    sessions.delete(id);
    answer({ id });
  };

  let work = Promise.resolve();
  const next = (act: () => unknown) => {
    work = work.then(async () => void (await act())).catch(stop);
  };
  next(() => decoder.configure(configuration));
  return { take: (piece) => next(() => decode(piece)), finish: () => next(end), stop };
};

addEventListener('message', ({ data }: MessageEvent<DecoderMessage>) => {
  const { id } = data;
  if ('start' in data) sessions.set(id, openSession(id, data.start));
  else if ('piece' in data) sessions.get(id)?.take(data.piece);
  else {
    if (data.finish === 'stopped') sessions.get(id)?.stop();
    sessions.get(id)?.finish();
  }
});
