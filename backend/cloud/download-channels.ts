/*
 * Answers the page's requests that reach outside the application: opening an address, fetching a
 * JSON document, watching or saving a film, and restoring a project. Each handler catches its own
 * errors and turns them into a reply, so the page gets a reason instead of a rejection. While a
 * long download runs, progress events go to the page that asked.
 */
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { askForFilm } from '../deliveries/film-target.ts';
import { publishFilm } from '../deliveries/publish-film.ts';
import { noteFilm } from '../deliveries/written-films.ts';
import { customerData } from '../projects/customer-data.ts';
import { cacheCloudVideo } from './cloud-cache.ts';
import { downloadFile, failed, fetchRemoteJson } from './remote-files.ts';
import { restoreCloudProject } from './restore-project.ts';

const SAVE_IDLE_MS = 60_000;

const OPENED_OUTSIDE = new Set(['https:', 'http:', 'mailto:']);

export const downloadChannels: Feature = (app) => ({
  'open-external': async (_caller, address) => {
    try {
      const url = new URL(address);
      // Judged on the parsed address, and the parsed form is also what gets opened below, so the
      // checked and the opened address cannot differ.
      if (!OPENED_OUTSIDE.has(url.protocol)) throw new Error('blocked: only http/https/mailto');
      await app.desktop.openAddress(url.href);
      return { ok: true };
    } catch (error) {
      return failed(error);
    }
  },

  'fetch-json': async (_caller, url) => {
    try {
      return { ok: true, data: customerData(await fetchRemoteJson(url)) };
    } catch (error) {
      return failed(error);
    }
  },

  'cloud-watch-video': async ({ page }, video) => {
    try {
      const path = await cacheCloudVideo(app, video, (pct) =>
        push(page, 'cloud-watch-progress', { jobId: video.jobId, pct }),
      );
      // A problem is reported as text and not thrown, so it has to be turned into a failed reply
      // here. The film stays in the cache either way.
      const problem = await app.desktop.openPath(path);
      return problem ? { ok: false, error: problem } : { ok: true, path };
    } catch (error) {
      return failed(error);
    }
  },

  'cloud-restore-project': async (caller, restore) => {
    try {
      // Inside the try, so that a refusal becomes a reply like other failures, and ahead of the
      // download, so that a refused caller leaves nothing on the disk.
      app.assertMainRenderer(caller);
      const ownerId = app.credentials.currentLocalProjectOwnerId();
      if (!ownerId) throw new Error('not signed in');
      if (!restore.downloadUrls?.length) throw new Error('no files to restore');
      const project = await restoreCloudProject(app, ownerId, restore, (progress) =>
        push(caller.page, 'cloud-restore-progress', progress),
      );
      return { ok: true, project };
    } catch (error) {
      return failed(error);
    }
  },

  'download-url-to-file': async ({ page }, { url, suggestedName, sources = [] }) => {
    try {
      const chosen = await askForFilm(app, {
        title: 'Save highlight video',
        defaultPath: suggestedName || 'Highlights.mp4',
        filter: { name: 'Video', extensions: ['mp4', 'mov', 'mkv'] },
        sources,
      });
      // Asked before anything is fetched: cancelling costs no download.
      if (!chosen) return { ok: false, cancelled: true };
      let last = 0;
      const report = (pct: number): void => {
        // Repeated percentages are dropped: 0, 0, 1, 1, 2 sends only 1 and 2, since the count
        // starts at 0.
        if (pct !== last) push(page, 'download-progress', { pct });
        last = pct;
      };
      const { path } = await publishFilm(app.folders, chosen, (work) =>
        downloadFile(url, work, report, SAVE_IDLE_MS),
      );
      await noteFilm(app.folders, path);
      return { ok: true, path };
    } catch (error) {
      return failed(error);
    }
  },
});
