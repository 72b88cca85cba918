import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { readJson } from '../files/read-json.ts';

/**
 * The cuts of a film that was made into this folder, or null without a list of them. Films are made
 * from links to the cameras' files, which an editor must find themselves.
 */
export const readSelectedClips = async (folder: string): Promise<SelectedClipRow[] | null> => {
  const rows = readJson<SelectedClipRow[]>(join(folder, 'selected_clips.json'));
  if (!rows) return null;
  return Promise.all(
    rows.map(async (row) => ({ ...row, file: await realpath(row.file).catch(() => row.file) })),
  );
};
