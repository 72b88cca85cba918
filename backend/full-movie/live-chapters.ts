import { join } from 'node:path';
import type { Worker } from 'node:worker_threads';
import type { Page } from '../../shell/types.ts';
import type { Feature } from '../channels.ts';
import type { Run } from '../run.ts';
import { createLiveExportCache } from './live-export-cache.ts';

/** The chapters that are being prepared, by page and chapter. */
export const liveChapterWorkers = new Map<string, Worker>();

export const liveChapterId = (page: Page, key: string): string => `${page.id}:${key}`;

let liveExports: ReturnType<typeof createLiveExportCache> | null = null;

export const getLiveExportCache = ({ folders }: Run) => {
  liveExports ??= createLiveExportCache(join(folders.userData, 'live-chapters'));
  return liveExports;
};

export const liveChapterChannels: Feature = (app) => ({
  'live-chapter-cancel': ({ page }, key) => {
    liveChapterWorkers.get(liveChapterId(page, key))?.postMessage('cancel');
  },
  'live-chapter-discard-export': ({ page }, movie) =>
    getLiveExportCache(app).release(page.id, movie),
});
