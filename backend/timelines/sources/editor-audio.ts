import { copyFile } from 'node:fs/promises';
import { runOnOriginals } from '../../renders/run-on-originals.ts';
import { ffmpegTime } from '../../tools/ffmpeg-time.ts';
import { IN_STEREO } from '../../tools/sound-filters.ts';
import { followEnvelope } from './raised-sound.ts';
import type { SoundRange } from './songs-beside.ts';

interface Conversion extends Partial<SoundRange> {
  /** A source that cannot be converted is never copied as it is. */
  strict?: boolean;
  signal?: AbortSignal;
}

/** Writes sound in the one form that Premiere Pro never keeps silent: 16-bit WAV of 48 kHz. */
export const convertAudioForEditor = async (
  source: string,
  target: string,
  { start = 0, length = 0, raise, strict = false, signal }: Conversion = {},
): Promise<void> => {
  const options = [
    ...(start > 0 ? ['-ss', ffmpegTime(start)] : []),
    ...(length > 0 ? ['-t', ffmpegTime(length)] : []),
  ];
  const filters = raise
    ? ['-filter_complex', `[0:a]${IN_STEREO},${followEnvelope(raise)}[sound]`, '-map', '[sound]']
    : ['-vn', '-af', IN_STEREO];
  const format = [...filters, '-c:a', 'pcm_s16le', '-ar', '48000'];
  try {
    await runOnOriginals({
      inputs: [{ options, file: source }],
      output: [...format, target],
      signal,
    });
  } catch (cause) {
    signal?.throwIfAborted();
    // A copy plays from its beginning: it may only stand for a piece that does so too.
    if (!strict && start === 0 && !raise) return copyFile(source, target);
    throw new Error('Audio export failed. Reconnect the source and export again.', { cause });
  }
};
