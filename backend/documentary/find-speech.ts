import type { TimeSpan } from '../../common/films/documentary.ts';
import { measureSound } from '../tools/measure-sound.ts';
import { EVEN_SPEECH } from '../tools/sound-filters.ts';
import { speechWindows } from './documentary-ducking.ts';

/** Listens where in a film of speeches somebody speaks, however softly. */
export const findSpeech = async (film: string, duration: number): Promise<TimeSpan[]> =>
  speechWindows(
    await measureSound(film, `${EVEN_SPEECH},silencedetect=noise=-35dB:d=0.35`),
    duration,
  );
