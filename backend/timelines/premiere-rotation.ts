import { PICTURE, type ProbedMedia, probeMedia } from '../tools/probe-media.ts';
import { probeSources } from './probe-sources.ts';

/**
 * Premiere Pro turns a picture as its file says. A clip that is upright as it was filmed must be
 * turned back there.
 */

type Rotation = number | string | null | undefined;

const isKnownUpright = (rotation: Rotation): boolean =>
  String(rotation ?? '').trim() !== '' && Math.round(Number(rotation)) % 360 === 0;

/** Degrees clockwise that undo what a file says of its picture. */
export const compensationFromProbe = ({ streams = [] }: Partial<ProbedMedia>): number => {
  const [stream] = streams;
  const matrix = stream?.side_data_list?.find(({ rotation = Number.NaN }) =>
    Number.isFinite(Number(rotation)),
  );
  // A display matrix and the older tag count in opposite directions.
  const angle = matrix ? Number(matrix.rotation) : -Number(stream?.tags?.rotate ?? 0);
  const degrees = ((Math.round(angle) % 360) + 360) % 360;
  return [90, 180, 270].includes(degrees) ? degrees : 0;
};

const ANGLES = ['-show_entries', 'stream_side_data=rotation:stream_tags=rotate'];

const probeCompensation = async (file: string): Promise<number> =>
  compensationFromProbe(
    await probeMedia(file, [...PICTURE, ...ANGLES], { timeoutMs: 5000, maxOutput: 65_536 }),
  );

/** Never rejects: a file that does not tell stays as it is. */
export const preparePremiereRotations = async <T extends { file: string; rotation?: Rotation }>(
  records: T[],
  { probe = probeCompensation }: { probe?: (file: string) => Promise<number> } = {},
): Promise<T[]> => {
  const upright = records.filter(({ rotation }) => isKnownUpright(rotation));
  const compensations = await probeSources(
    upright.map(({ file }) => file),
    (file) => probe(file).catch(() => 0),
  );
  return records.map((record) => {
    const rotation = isKnownUpright(record.rotation) && compensations.get(record.file);
    return rotation ? { ...record, rotation } : record;
  });
};
