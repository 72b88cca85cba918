import { copyFile } from 'node:fs/promises';
import { runOnOriginals } from '../../renders/run-on-originals.ts';
import { enterSound } from '../../tools/clip-entry.ts';
import { ffmpegTime } from '../../tools/ffmpeg-time.ts';
import { IN_STEREO } from '../../tools/sound-filters.ts';
import { IN_TIME, LONG_WAVE } from '../../tools/sound-track.ts';
import { followEnvelope } from './raised-sound.ts';
import type { SoundRange } from './songs-beside.ts';

/** Seconds: no piece begins later that plays its source from the beginning. */
const A_FRAME = 0.04;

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
  const silence = Math.max(0, -start);
  const options = [
    ...enterSound(Math.max(0, start)),
    ...(length > silence ? ['-t', ffmpegTime(length - silence)] : []),
  ];
  const heard = `aresample=${IN_TIME},${IN_STEREO}`;
  const form = silence ? `${heard},adelay=${(1000 * silence).toFixed(3)}:all=1` : heard;
  const filters = raise
    ? ['-filter_complex', `[0:a]${form},${followEnvelope(raise)}[sound]`, '-map', '[sound]']
    : ['-af', form];
  const format = [...filters, '-c:a', 'pcm_s16le', '-ar', '48000', ...LONG_WAVE];
  try {
    await runOnOriginals({
      inputs: [{ options, file: source }],
      output: [...format, target],
      signal,
    });
  } catch (cause) {
    signal?.throwIfAborted();
    // A copy plays from its beginning: it may only stand for a piece that does so too.
    if (!strict && start < A_FRAME && !raise) return copyFile(source, target);
    throw new Error('Audio export failed. Reconnect the source and export again.', { cause });
  }
};
