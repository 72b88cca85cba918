/*
 * Feeds FFmpeg's output chunk by chunk into an envelope, and returns the envelope's values once
 * the run has ended.
 */
import { createEnvelope, ENVELOPE_SOUND } from '../../common/sound/envelope.ts';
import { enterSound } from './clip-entry.ts';
import { LOST_AFTER_MS, runFFmpeg } from './run-ffmpeg.ts';

const KEPT_ERRORS = 3000;

/** Listens to a recording; its samples are never all in memory. */
export const soundEnvelope = async (
  file: string,
  { signal, onSeconds }: { signal?: AbortSignal; onSeconds?: (seconds: number) => void } = {},
): Promise<Float64Array> => {
  const envelope = createEnvelope();
  await runFFmpeg({
    inputs: [{ file, options: enterSound(0) }],
    output: [...ENVELOPE_SOUND, '-'],
    onOutput: (chunk) => {
      envelope.add(chunk);
      // Asked after the chunk was added, so the seconds reported include it.
      onSeconds?.(envelope.seconds());
    },
    signal,
    stallMs: LOST_AFTER_MS,
    keptErrors: KEPT_ERRORS,
  });
  return envelope.values();
};
