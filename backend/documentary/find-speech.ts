import type { TimeSpan } from '../../common/films/documentary.ts';
import type { GainEnvelope } from '../../common/films/timeline-slices.ts';
import { followEnvelope } from '../timelines/sources/raised-sound.ts';
import { measureSound } from '../tools/measure-sound.ts';
import { EVEN_SPEECH } from '../tools/sound-filters.ts';
import { speechWindows } from './documentary-ducking.ts';

/** Listens where in a film of speeches somebody speaks, however softly. */
export const findSpeech = async (
  film: string,
  duration: number,
  levels: GainEnvelope,
): Promise<TimeSpan[]> =>
  speechWindows(
    await measureSound(
      film,
      `${followEnvelope(levels)},${EVEN_SPEECH},silencedetect=noise=-35dB:d=0.35`,
    ),
    duration,
  );
