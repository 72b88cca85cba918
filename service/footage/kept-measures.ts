import { readFile, stat } from 'node:fs/promises';
import { measuresKey } from '../jobs/job.ts';
import type { Files } from '../storage/files.ts';
import { MEASURES, type Watched, watch } from './watching.ts';

/** Watches an upload once: what was measured stays beside it, for a restart and for later films. */
export const watchOnce = async (
  files: Files,
  upload: string,
  signal: AbortSignal,
): Promise<Watched> => {
  const { size, mtimeMs } = await stat(files.path(upload));
  const kept = files.path(measuresKey(upload));
  const known = await readFile(kept, 'utf8').then(JSON.parse, () => undefined);
  // Another file may have come under this key since.
  const stamp = `${MEASURES} ${size} ${mtimeMs}`;
  if (known?.stamp === stamp) return known.watched;
  const watched = await watch(files.path(upload), signal);
  await files.write(measuresKey(upload), JSON.stringify({ stamp, watched }));
  return watched;
};
