import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { SourceRecord } from './pieces-media.ts';
import { probeSources } from './probe-sources.ts';
import { probeMedia } from './source-media.ts';

/** What editors see of the sources of a timeline, for one that is written whatever these say. */

export type Editor = 'premiere' | 'resolve' | 'fcp';

const seenBy = (editor: Editor, media: ExportMedia): ExportMedia => {
  if (editor === 'premiere') return media;
  const { startTimecode } = media;
  // A timecode that Final Cut Pro does not read would put every cut outside its file.
  const isUnread = editor === 'fcp' && startTimecode?.isCameraData;
  return { ...media, isFitted: true, startTimecode: isUnread ? undefined : startTimecode };
};

/** What is known of each record's file, read where nobody has; null where it cannot be read. */
export const sourceFormats = async (
  records: SourceRecord[],
  editor: Editor,
): Promise<Map<string, ExportMedia | null>> => {
  const known = new Map<string, ExportMedia | null>();
  for (const { file, exportMedia } of records) if (exportMedia) known.set(file, exportMedia);
  const unread = records.map(({ file }) => file).filter((file) => !known.has(file));
  const read = await probeSources(unread, (file) => probeMedia(file).catch(() => null));
  return new Map(
    [...known, ...read].map(([file, media]) => [file, media && seenBy(editor, media)]),
  );
};

/** Gives each record what is known of its file. */
export const withSourceFormats = async <T extends SourceRecord>(
  records: T[],
  editor: Editor,
): Promise<(T & { exportMedia?: ExportMedia })[]> => {
  const formats = await sourceFormats(records, editor);
  return records.map((record) => ({
    ...record,
    exportMedia: formats.get(record.file) ?? undefined,
  }));
};
