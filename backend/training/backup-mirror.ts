/*
 * Copies clips into a folder tree of project, section and kind, one download at a time. A pair
 * becomes at most two clips, each with the file it belongs in, and a clip whose file is already
 * there is skipped. No record is kept between runs: the files on disk alone decide what is
 * fetched.
 */
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { TrainingBackupPair, TrainingBackupResult } from '../../common/bridge/training.ts';
import { streamDownload } from '../cloud/remote-files.ts';
import { sizeOf } from '../files/size-of.ts';
import { folderName } from './folder-names.ts';

const MOST_PAIRS = 2000;

interface BackupClip {
  url: string;
  /** Bytes; 0: not known. */
  size: number;
  file: string;
}

const clipsOf = (root: string, pair: TrainingBackupPair): BackupClip[] => {
  const project = folderName([pair.projectName], 'Project');
  const section = folderName([pair.sectionName], 'Unsorted');
  // Slashes and blanks become underscores, so that an id cannot add a folder: "../rank 7" gives
  // ".._rank_7.mp4".
  const name = `${String(pair.pairId || 'pair').replace(/[^\w.-]/g, '_')}.mp4`;
  const clip = (kind: string, url: string | undefined, size: number | undefined) =>
    url ? [{ url, size: Number(size) || 0, file: join(root, project, section, kind, name) }] : [];
  return [...clip('Bad', pair.badUrl, pair.badSize), ...clip('Good', pair.goodUrl, pair.goodSize)];
};

const isThere = async ({ file, size }: BackupClip): Promise<boolean> => {
  const found = await sizeOf(file);
  // Where the size is known, a file of another length is fetched again; where it is not, one that
  // has any bytes will do.
  return found > 0 && (size <= 0 || found === size);
};

/** Brings the service's pairs to the desktop, one clip after the other; what fails waits for the next time. */
export const mirrorBackup = async (
  desktop: string,
  pairs: TrainingBackupPair[],
): Promise<TrainingBackupResult> => {
  const root = join(desktop, 'Tovix Training/Cloud');
  const listed = Array.isArray(pairs) ? pairs.slice(0, MOST_PAIRS) : [];
  const counts = { downloaded: 0, skipped: 0 };
  for (const clip of listed.flatMap((pair) => clipsOf(root, pair))) {
    if (await isThere(clip)) {
      counts.skipped++;
      continue;
    }
    await mkdir(dirname(clip.file), { recursive: true });
    // A download that is not ok appears in neither count, and the loop goes on.
    if ((await streamDownload(clip.url, clip.file)).ok) counts.downloaded++;
  }
  return { ok: true, root, ...counts };
};
