import { isSource, type SourceFile } from '../../common/media/source.ts';
import { whileUnchanged } from '../renders/sources.ts';
import type { Run } from '../run.ts';
import { lookAtFile } from '../tools/drive-lines.ts';
import { createSlots } from '../tools/slots.ts';
import { clipFactsOf } from './clip-facts.ts';
import { newVersionsOf } from './new-versions.ts';
import { durationOf } from './probes.ts';

const PARALLEL_PROBES = 8;

/** `bytes`: of the file that lies there, where they are known already. */
export type CompareSource = (source: SourceFile, bytes?: number) => Promise<boolean | null>;

/**
 * Whether the file at a path is the source that it is marked as; null: nothing tells. Thousands are
 * compared every few seconds: a file is opened only where no size was noted, and once.
 */
export const createSourceLook = (run: Pick<Run, 'folders'>): CompareSource => {
  const ask = clipFactsOf(run);
  const versions = newVersionsOf(run);
  const inSlot = createSlots(PARALLEL_PROBES);
  return async (source, known) => {
    const { path, duration } = source;
    const bytes = known ?? (await lookAtFile(path)).size;
    if (versions.has(source, bytes)) return true;
    if (source.bytes || !duration) return isSource(source, { bytes });
    const look = () => whileUnchanged([path], () => durationOf(path));
    const length = await ask(path, 'length', () => inSlot(look));
    return isSource(source, { duration: length });
  };
};
