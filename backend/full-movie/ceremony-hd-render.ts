/*
 * Renders a ceremony's cut list into a film in the downloads folder and tells the page how far it
 * is. One status and one abort controller serve the whole process, so a second request is refused
 * while a render runs. The cut is read first, then a free name is found, and the film is rendered,
 * published and noted before its end is told. Status and cancel requests work on the same shared
 * state.
 */
import { join } from 'node:path';
import type { ZazeHdProgress, ZazeHdStatus } from '../../common/bridge/full-movie.ts';
import { errorMessage } from '../../common/coded-error.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { availableDelivery, deliveryBase } from '../deliveries/free-names.ts';
import { publishFilm } from '../deliveries/publish-film.ts';
import { noteFilm } from '../deliveries/written-films.ts';
import { failureText } from '../tools/failure-text.ts';
import { recordsIn } from './ceremony-levels.ts';
import { readCut } from './read-cut.ts';
import { renderCeremony } from './render-ceremony.ts';

/** The one ceremony film that may be rendered here at a time. */
let status: ZazeHdStatus = { active: false, pct: 0, jobId: null, outPath: null };
let cancel = new AbortController();

export const ceremonyHdRenderChannels: Feature = ({ folders, mainWindow }) => ({
  'zaze-render-hd': async ({ page }, request) => {
    if (status.active) return { ok: false, error: 'A render is already running' };
    const { localFiles = [], aliases, title, jobId = null, kind, label } = request;
    // Set before the first `await`, so that no other request can slip in between.
    status = { active: true, pct: 0, jobId, outPath: null };
    // An aborted controller stays aborted, so each render needs a new one.
    cancel = new AbortController();
    const { signal } = cancel;
    const tell = (news: ZazeHdProgress) => {
      // The page that asked may have been loaded anew since.
      const listener = page.alive ? page : mainWindow()?.page;
      push(listener, 'zaze-hd-progress', { ...(jobId && { jobId }), ...news });
    };
    try {
      const cut = readCut(request);
      const folder = join(folders.downloads, 'Tovix — ceremony');
      const base = await deliveryBase({
        ...{ projectName: title, paths: localFiles },
        label: label || (kind === 'party' ? 'Party' : 'Ceremony'),
      });
      const free = availableDelivery(folder, base, 'mp4');
      const { path: outPath } = await publishFilm(folders, free, (target) =>
        renderCeremony({
          ...{ cut, signal, sources: { localFiles, aliases }, target },
          folder: join(folders.userData, 'ceremony-hd'),
          records: recordsIn(folders.userData),
          onProgress: (phase, pct) => {
            // Progress only rises: after 40, a report of 30 is dropped, and so is a first 0.
            if (pct <= status.pct) return;
            status.pct = pct;
            tell({ phase, pct });
          },
        }),
      );
      await noteFilm(folders, outPath, { madeFor: jobId ?? undefined, sources: localFiles });
      status = { ...status, pct: 100, outPath };
      tell({ phase: 'done', pct: 100, outPath });
      return { ok: true, outPath };
    } catch (error) {
      // Whoever only follows the render hears of no other end without a film.
      tell({ phase: 'cancelled' });
      // An abort makes the work fail like any error; the signal tells the two apart.
      if (signal.aborted) return { ok: false, code: 'cancelled' };
      console.error('[full-movie] a ceremony was not rendered:', errorMessage(error));
      return { ok: false, error: failureText(error, 'Render failed') };
    } finally {
      // Percentage and path stay readable until the next render starts.
      status = { ...status, active: false };
    }
  },
  'zaze-hd-status': () => ({ ...status }),
  'zaze-render-hd-cancel': () => {
    if (status.active) cancel.abort();
    return { ok: true };
  },
});
