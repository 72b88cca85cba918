import { join } from 'node:path';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import type { GainEnvelope } from '../../common/films/timeline-slices.ts';
import { hashOf } from '../files/hash-of.ts';
import { keptRecord } from '../files/kept-record.ts';
import { withFewSounds } from '../renders/few-sounds.ts';
import { readVersion, whileUnchanged } from '../renders/sources.ts';
import { type MeasuredSound, measureLift } from '../tools/measure-lift.ts';
import { layeredSound, type SoundPiece } from '../tools/sound-track.ts';
import { raisedAsInFilm } from './ceremony-sound.ts';

/** How much a ceremony's sound is raised, from moment to moment: the same in its film and in editors. */

/** Seconds; the filter listens to three before it begins. */
const LEAD = 4;

/**
 * Brings speakers near and far to one loudness. The filter takes whatever it hears first for speech, and
 * would make the hiss of a silent room as loud: a tone that is cut off again comes before it.
 */
const POLISH = [
  `dynaudnorm=f=1000:g=31:p=0.90:m=6:r=0.08:s=5,adelay=${LEAD * 1000}:all=1[heard]`,
  `sine=997:d=${LEAD}:r=48000,volume=0.7[lead]`,
  '[heard][lead]amix=2:normalize=0:duration=first,loudnorm=I=-16:LRA=9:TP=-1.5:linear=false:dual_mono=true' +
    `,atrim=start=${LEAD},asetpts=PTS-STARTPTS,aresample=48000`,
].join(';');

/**
 * Where a wrong cable turned one channel around, nothing would be left of both together, were they not a
 * little apart.
 */
const APART = 'adelay=0|11';

/** Both channels are raised alike: of one the filters listen to an hour in half the time. */
const TOGETHER = `${APART},pan=mono|c0=0.707*FL+0.707*FR`;

const isLift = (stored: unknown): stored is GainEnvelope => Array.isArray(stored);

export const recordsIn = (userData: string): string => join(userData, 'export-audio');

export interface LevelWork {
  /** Holds what was measured: a film and its timelines ask for the same. */
  records: string;
  signal?: AbortSignal;
  /** Hears how much of the sound is measured, from 0 to 1. */
  onProgress?: (share: number) => void;
}

interface Listening {
  /** What is made of the whole sound before it is measured. */
  form: string;
  filters: string;
  heeds: 'voices' | 'all';
}

const liftBy = async (
  { form, filters, heeds }: Listening,
  layers: SoundPiece[][],
  total: number,
  { records, signal, onProgress }: LevelWork,
): Promise<GainEnvelope> => {
  const forFilters = (heard: SoundPiece[][]): MeasuredSound => {
    const { inputs, graph } = layeredSound(heard, total);
    return { inputs, graph: `${graph};[mix]${form}[one]`, label: 'one' };
  };
  const { inputs, graph } = forFilters(layers);
  const paths = inputs.flatMap((input) => ('file' in input ? input.file : []));
  const files = await Promise.all(paths.map(readVersion)).catch(() => {
    throw new Error(SOURCES_AWAY);
  });
  const key = hashOf(JSON.stringify([files, inputs, graph, filters, heeds]));
  const record = join(records, `${key}.json`);
  const measure = () =>
    withFewSounds(layers, { target: record, signal }, (few) =>
      measureLift(forFilters(few), filters, {
        ...{ signal, heeds },
        onHeard: (seconds) => onProgress?.(Math.min(1, seconds / total)),
      }),
    );
  // Of a sound whose drive went away the loudness of a part would be kept.
  return keptRecord(record, isLift, () => whileUnchanged(paths, measure));
};

/**
 * Where nobody speaks the level goes on from one speaker to the next. The filters themselves would
 * raise the room's hiss there, by 10 dB and more within a pause.
 */
export const ceremonyLift = (
  layers: SoundPiece[][],
  total: number,
  work: LevelWork,
): Promise<GainEnvelope> =>
  liftBy({ form: TOGETHER, filters: POLISH, heeds: 'voices' }, layers, total, work);

/** Of the time that both measurements take. */
const LIFTING = 0.7;

/**
 * The same for an editor, who has nothing that holds peaks down: a loud voice after soft ones would be
 * up to 4 dB louder there than in the film.
 */
export const ceremonyLiftForEditors = async (
  layers: SoundPiece[][],
  total: number,
  work: LevelWork,
): Promise<GainEnvelope> => {
  const { onProgress } = work;
  const lift = await ceremonyLift(layers, total, {
    ...work,
    onProgress: (share) => onProgress?.(LIFTING * share),
  });
  const filters = raisedAsInFilm(lift);
  return liftBy({ form: APART, filters, heeds: 'all' }, layers, total, {
    ...work,
    onProgress: (share) => onProgress?.(LIFTING + (1 - LIFTING) * share),
  });
};
