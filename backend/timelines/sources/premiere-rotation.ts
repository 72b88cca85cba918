import type { ExportMedia } from '../../../common/films/export-media.ts';
import { within360 } from '../../../common/picture/degrees.ts';
import { fileRotation } from '../../../common/picture/file-rotation.ts';
import { PICTURE, type ProbedMedia, probeMedia } from '../../tools/probe-media.ts';
import { probeSources } from './probe-sources.ts';

/**
 * Premiere Pro turns a picture as its file says, and by a clip's own rotation after that. In a film
 * the rotation that a clip was given stands in place of its file's, which must be undone there.
 */

type Rotation = number | string | null | undefined;

/** Null where the clip was given none, or no quarter turns. */
const quarterTurns = (rotation: Rotation): number | null => {
  const isGiven = String(rotation ?? '').trim() !== '';
  const degrees = within360(Math.round(Number(rotation)));
  return isGiven && degrees % 90 === 0 ? degrees : null;
};

/** Degrees clockwise that undo what a file says of its picture. */
export const compensationFromProbe = ({ streams = [] }: Partial<ProbedMedia>): number =>
  quarterTurns(-fileRotation(streams[0])) ?? 0;

const ANGLES = ['-show_entries', 'stream_side_data=rotation:stream_tags=rotate'];

const probeCompensation = async (file: string): Promise<number> =>
  compensationFromProbe(
    await probeMedia(file, [...PICTURE, ...ANGLES], { timeoutMs: 5000, maxOutput: 65_536 }),
  );

interface Turned {
  file: string;
  rotation?: Rotation;
  /** Its file is not read again. */
  exportMedia?: Pick<ExportMedia, 'turned'>;
}

/** Never rejects: a file that does not tell stays as it is. */
export const preparePremiereRotations = async <T extends Turned>(
  records: T[],
  { probe = probeCompensation }: { probe?: (file: string) => Promise<number> } = {},
): Promise<T[]> => {
  const unread = records.filter(
    ({ rotation, exportMedia }) => !exportMedia && quarterTurns(rotation) !== null,
  );
  const compensations = await probeSources(
    unread.map(({ file }) => file),
    (file) => probe(file).catch(() => 0),
  );
  return records.map((record) => {
    const { file, exportMedia } = record;
    const rotation = quarterTurns(record.rotation);
    const compensation = exportMedia ? -(exportMedia.turned ?? 0) : compensations.get(file);
    if (rotation === null || !compensation) return record;
    return { ...record, rotation: within360(rotation + compensation) };
  });
};
