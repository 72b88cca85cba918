/*
 * Sums up one FFprobe reading of a recording: its size, length, tracks, time of filming and
 * whether its codecs are among those listed as playable.
 */
import type { ProbeRecord } from '../../common/films/live-chapter.ts';
import { pictureWait, probeMedia } from '../tools/probe-media.ts';

const PLAYED_PICTURES = ['h264', 'vp8', 'vp9', 'av1'];
const PLAYED_SOUNDS = [
  ...['aac', 'mp3', 'opus', 'vorbis', 'flac'],
  ...['pcm_s16le', 'pcm_s16be', 'pcm_s24le', 'pcm_s24be'],
];

/** What a camera's or a recorder's file holds. */
export const probe = async (path: string, signal?: AbortSignal): Promise<ProbeRecord> => {
  const { streams, format } = await probeMedia(path, ['-show_format', '-show_streams'], { signal });
  // Takes the first stream of a kind; further ones are ignored.
  const streamOf = (type: string) => streams.find(({ codec_type }) => codec_type === type);
  const [picture, sound] = [streamOf('video'), streamOf('audio')];
  // A missing or unreadable date becomes NaN, which fails the `> 0` below, so `filmedAt` is then
  // left out rather than set to a wrong time.
  const filmedAt = Date.parse(format.tags?.creation_time ?? '');
  const plays = (codec: string | undefined, played: string[]) => played.includes(codec ?? '');
  return {
    path,
    bytes: Number(format.size),
    duration: picture?.duration
      ? Number(picture.duration) + pictureWait(picture, format)
      : Number(format.duration),
    hasVideo: picture !== undefined,
    hasAudio: sound !== undefined,
    sourcePlayable:
      plays(picture?.codec_name, PLAYED_PICTURES) &&
      (!sound || plays(sound.codec_name, PLAYED_SOUNDS)),
    ...(filmedAt > 0 && { filmedAt }),
  };
};
