/*
 * Measures how far the film's processing raises speech and music, and where somebody speaks, so
 * that a timeline of original files can follow the same levels. The voice is always measured, the
 * music only if the plan has some. Since this means decoding whole files, the outcome goes through
 * keptRecord, which runs the measurement only when no usable record exists.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { BuiltDocumentary } from '../../../common/films/documentary.ts';
import { isRecord } from '../../../common/record.ts';
import { clipLevels } from '../../documentary/clip-levels.ts';
import {
  LONGEST_FADE,
  LOUDNESS,
  loopMusic,
  MIX_VERSION,
  musicLength,
} from '../../documentary/documentary-join-plan.ts';
import { findSpeech } from '../../documentary/find-speech.ts';
import { hashOf } from '../../files/hash-of.ts';
import { keptRecord } from '../../files/kept-record.ts';
import { measureLift } from '../../tools/measure-lift.ts';
import { EVEN_SPEECH } from '../../tools/sound-filters.ts';
import { mergeGainEnvelopes } from '../slices/gain-envelope.ts';
import { followEnvelope } from '../sources/raised-sound.ts';
import type { MixEvidence } from './highlight-timeline.ts';

/** What is heard in a documentary and its music: how loud they are, and where somebody speaks. */

const isEvidence = (stored: unknown): stored is MixEvidence =>
  isRecord(stored) &&
  Array.isArray(stored.voiceLift) &&
  (stored.musicDuration === undefined || Array.isArray(stored.musicLift));

const measureVoice = async (documentary: BuiltDocumentary): Promise<MixEvidence> => {
  const { path: file = '', duration } = documentary;
  const levels = await clipLevels(documentary);
  const even = {
    ...{ inputs: [{ file }], label: 'even' },
    graph: `[0:a]${followEnvelope(levels)}[even]`,
  };
  // The lift is taken from sound already evened by the clip levels, so it holds only what the
  // later filters add. Both are merged below into the full gain.
  const lift = await measureLift(even, `${EVEN_SPEECH},${LOUDNESS}`);
  return {
    speechWindows: await findSpeech(file, duration, levels),
    // Measured as one, the jump from clip to clip would become a fade.
    voiceLift: mergeGainEnvelopes(levels, lift) ?? [],
  };
};

const measureMix = async (documentary: BuiltDocumentary): Promise<MixEvidence> => {
  const { duration, plan } = documentary;
  const voice = await measureVoice(documentary);
  const music = plan?.music;
  if (!music) return voice;
  // It goes on while the song comes.
  const { inputs, copies, mix } = await loopMusic(music, duration + LONGEST_FADE);
  const graph = [...copies, `${mix}[loop]`].join(';');
  // The loop is measured, not the bare file, so the lift runs along the documentary's time even
  // where the music is shorter and repeats.
  const musicLift = await measureLift({ inputs, graph, label: 'loop' }, LOUDNESS);
  return { ...voice, musicDuration: await musicLength(music), musicLift };
};

/** Measured once for each version of the files, and kept in the folder. */
export const mixEvidence = async (
  documentary: BuiltDocumentary,
  folder: string,
): Promise<MixEvidence> => {
  const { path = '', plan } = documentary;
  const music = plan?.music;
  const files = await Promise.all(
    [path, ...(music ? [music] : [])].map(async (file) => {
      // Size and modification time stand in for the content, which spares reading it. A changed
      // file gets another record name, and so does a new MIX_VERSION. A file that is gone makes
      // the call reject.
      const { size, mtimeMs } = await stat(file);
      return [file, size, mtimeMs];
    }),
  );
  const record = join(folder, `${hashOf(JSON.stringify([MIX_VERSION, files]))}.json`);
  return keptRecord(record, isEvidence, () => measureMix(documentary));
};
