import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { BuiltDocumentary } from '../../../common/films/documentary.ts';
import { isRecord } from '../../../common/record.ts';
import { findSpeech } from '../../documentary/find-speech.ts';
import { hashOf } from '../../files/hash-of.ts';
import { keptRecord } from '../../files/kept-record.ts';
import { measureLift } from '../../tools/measure-lift.ts';
import { measureSound } from '../../tools/measure-sound.ts';
import { probeMedia } from '../../tools/probe-media.ts';
import { EVEN_SPEECH } from '../../tools/sound-filters.ts';
import type { MixEvidence } from './highlight-timeline.ts';

/** What is heard in a documentary and its music: how loud they are, and where somebody speaks. */

const LOUDNESS = 'loudnorm=I=-16:TP=-2:LRA=11';

/** By how many dB music comes to the loudness of a film's voice, without breaking at its peaks. */
const loudnessGain = async (file: string): Promise<number> => {
  const log = await measureSound(file, `${LOUDNESS}:print_format=json`);
  const [found = '{}'] = /\{\s*"input_i"[^}]*\}/.exec(log) ?? [];
  const { input_i, input_tp } = JSON.parse(found);
  const gain = Math.min(-16 - Number(input_i), -2 - Number(input_tp));
  // Silence is infinitely quiet.
  return Number.isFinite(gain) ? gain : 0;
};

const isEvidence = (stored: unknown): stored is MixEvidence =>
  isRecord(stored) && Array.isArray(stored.voiceLift);

const measureMix = async (
  film: string,
  duration: number,
  music: string | null | undefined,
): Promise<MixEvidence> => {
  const voice = {
    speechWindows: await findSpeech(film, duration),
    voiceLift: await measureLift({ inputs: [{ file: film }] }, `${EVEN_SPEECH},${LOUDNESS}`),
  };
  if (!music) return voice;
  const { format } = await probeMedia(music, ['-show_entries', 'format=duration']);
  const musicGainDb = await loudnessGain(music);
  return { ...voice, musicDuration: Number(format.duration), musicGainDb };
};

/** Measured once for each version of the files, and kept in the folder. */
export const mixEvidence = async (
  { path = '', duration, plan }: BuiltDocumentary,
  folder: string,
): Promise<MixEvidence> => {
  const music = plan?.music;
  const files = await Promise.all(
    [path, ...(music ? [music] : [])].map(async (file) => {
      const { size, mtimeMs } = await stat(file);
      return [file, size, mtimeMs];
    }),
  );
  const record = join(folder, `${hashOf(JSON.stringify(files))}.json`);
  return keptRecord(record, isEvidence, () => measureMix(path, duration, music));
};
