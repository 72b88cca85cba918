import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { CloudVideo } from '../../common/bridge/downloads.ts';
import { sizeOf } from '../files/size-of.ts';
import type { Run } from '../run.ts';
import { streamDownload } from './remote-files.ts';

/** Where a job's downloads are kept; made when missing. */
export const ensureCloudCacheDir = async ({ folders }: Run, jobId: unknown): Promise<string> => {
  if (typeof jobId !== 'string' || !/^[\w-]+$/.test(jobId)) throw new Error('invalid jobId');
  const folder = join(folders.userData, 'cloud-cache', jobId);
  await mkdir(folder, { recursive: true });
  return folder;
};

const DEFAULT_NAME = 'highlight.mp4';

/** Always the name of a video: the system's player opens the file, and must not start a program. */
const cachedVideoName = (filename: string | undefined): string => {
  const name = (filename || DEFAULT_NAME).replace(/[^\w.-]/g, '_');
  if (name === '.' || name === '..') return DEFAULT_NAME;
  return /\.(?:mp4|mov|m4v|mkv|webm|avi)$/i.test(name) ? name : `${name}.mp4`;
};

/** The path of the job's film on this machine, downloaded when it is not there yet. */
export const cacheCloudVideo = async (
  run: Run,
  { jobId, url, filename }: CloudVideo,
  onProgress: (pct: number) => void,
): Promise<string> => {
  const path = join(await ensureCloudCacheDir(run, jobId), cachedVideoName(filename));
  if ((await sizeOf(path)) > 0) return path;
  onProgress(0);
  const download = await streamDownload(url, path, onProgress);
  if (!download.ok) throw new Error(download.error);
  return path;
};
