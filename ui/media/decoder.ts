import type { Bytes } from '../../common/bridge/media.ts';
import type { Mp4VideoTrack } from './mp4-track.ts';
import { sampleTimestamp } from './samples.ts';

const verdicts = new Map<string, Promise<boolean>>();

const configuration = ({ codec, description }: Mp4VideoTrack): VideoDecoderConfig => ({
  codec,
  description,
});

export const hasVideoDecoder = (): boolean => 'VideoDecoder' in globalThis;

/** Asked once per codec for the life of the page. */
export const isCodecSupported = (track: Mp4VideoTrack): Promise<boolean> => {
  const known = verdicts.get(track.codec);
  if (known) return known;
  const verdict = (async () => {
    const answer = await VideoDecoder.isConfigSupported(configuration(track));
    return answer.supported === true;
  })().catch(() => false);
  verdicts.set(track.codec, verdict);
  return verdict;
};

/** The receiver of a frame closes it. */
export const openDecoder = (
  track: Mp4VideoTrack,
  onFrame: (frame: VideoFrame) => void,
  onError: () => void,
): VideoDecoder => {
  const decoder = new VideoDecoder({ output: onFrame, error: onError });
  decoder.configure(configuration(track));
  return decoder;
};

export const closeDecoder = (decoder: VideoDecoder | null): void => {
  if (decoder && decoder.state !== 'closed') decoder.close();
};

export const sampleChunk = (track: Mp4VideoTrack, sample: number, data: Bytes): EncodedVideoChunk =>
  new EncodedVideoChunk({
    type: track.sync[sample] ? 'key' : 'delta',
    timestamp: sampleTimestamp(track, sample),
    data,
  });

/** Makes a small picture of a decoded frame and releases the frame. */
export const shrinkFrame = async (
  frame: VideoFrame,
  track: Mp4VideoTrack,
  width: number,
): Promise<ImageBitmap | null> => {
  const { codedWidth, codedHeight } = track;
  const aspect = codedWidth && codedHeight ? codedHeight / codedWidth : 9 / 16;
  try {
    return await createImageBitmap(frame, {
      resizeWidth: width,
      resizeHeight: Math.max(2, Math.round((width * aspect) / 2) * 2),
    });
  } catch {
    return null;
  } finally {
    frame.close();
  }
};
