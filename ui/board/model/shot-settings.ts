import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow } from '../../../common/films/review.ts';
import { baseName } from '../../shared/base-name.ts';
import { type BoardSource, fileOfRow } from './board-source.ts';

/** What the user set for one shot: its speed, its rotation and its colours are stored by one key. */

interface NamedFile {
  cloudName?: string;
  name?: string;
  path?: string;
}

/** Null for a shot that cannot be told from others. Without a row: of the whole file. */
export const shotSettingsKey = (
  { cloudName, name, path }: NamedFile,
  row?: BoardRow,
): string | null => {
  const own = row?.rotationKey ?? row?.storageClip?.rotationKey;
  if (own) return own;
  const file = cloudName || name || baseName(path ?? '');
  if (!file) return null;
  if (!row) return JSON.stringify([file, 'source']);
  const start = Number(row.storageClip?.start_in_file ?? row.start_in_file ?? row.start);
  return Number.isFinite(start) ? JSON.stringify([file, start.toFixed(3)]) : null;
};

/** Of a shot on the board. */
export const rowSettingsKey = (
  { files }: Pick<BoardSource, 'files'>,
  row: BoardRow,
): string | null => shotSettingsKey(fileOfRow(files, row) ?? { name: row.file }, row);

/** The speed that the user gave a shot; null for none, or for one that the board does not offer. */
export const speedOverride = (
  { shotSpeeds }: Pick<BoardEdits, 'shotSpeeds'>,
  key: string | null,
): number | null => {
  const speed = key === null ? undefined : shotSpeeds?.[key];
  return speed === 0.5 || speed === 1 ? speed : null;
};
