import type { ExportMedia } from '../../../common/films/export-media.ts';
import { probeSources } from './probe-sources.ts';
import { anyRate, probeMedia } from './source-media.ts';

/** For timelines that are written whatever their sources say of themselves. */

/** Null for a file that cannot be read; never rejects. */
export const probeSourceFormat = (file: string): Promise<ExportMedia | null> =>
  probeMedia(file, anyRate).catch(() => null);

/** What is known of each record's file, read where nobody has. */
export const sourceFormats = async (
  records: { file: string; exportMedia?: ExportMedia }[],
): Promise<Map<string, ExportMedia | null>> => {
  const known = new Map<string, ExportMedia | null>();
  for (const { file, exportMedia } of records) if (exportMedia) known.set(file, exportMedia);
  const unread = records.map(({ file }) => file).filter((file) => !known.has(file));
  return new Map([...known, ...(await probeSources(unread, probeSourceFormat))]);
};
