/*
 * Takes an export request from the Studio's page to a finished MP4 and answers with its path, a
 * cancellation or an error. A request first claims the single running slot, then settles the
 * target, renders through publishFilm, notes the film and shows it in its folder. One abort
 * controller per export joins the cancel channel, the closing of the page and the renderer.
 */
import { join } from 'node:path';
import type { StudioExportRequest, StudioExportResult } from '../../common/bridge/studio.ts';
import { errorMessage } from '../../common/coded-error.ts';
import type { Page } from '../../shell/types.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { askForFilm, assertNoSource } from '../deliveries/film-target.ts';
import { deliveryBase } from '../deliveries/free-names.ts';
import { publishFilm } from '../deliveries/publish-film.ts';
import { noteFilm } from '../deliveries/written-films.ts';
import { qualityOf, renderFilm } from './render-film.ts';

/** The Studio's film as an MP4, where the user wants it. */

const askWhere = async (
  app: Application,
  { clips, songs = [], footage = [], suggestedName, outPath }: StudioExportRequest,
): Promise<string | null> => {
  const paths = clips.map(({ file }) => file);
  const sources = [...paths, ...songs.map(({ path }) => path), ...footage];
  // A path in the request counts only in development; otherwise the user is asked. Both ways
  // receive the sources, so that a film is not written over its own material.
  if (app.isDev && outPath) {
    await assertNoSource(outPath, sources);
    return outPath;
  }
  const name = await deliveryBase({ projectName: suggestedName, paths, label: 'Highlights' });
  return askForFilm(app, {
    title: 'Export film',
    defaultPath: `${name}.mp4`,
    filter: { name: 'MP4', extensions: ['mp4'] },
    sources,
  });
};

/**
 * The end of a long message is kept, not its beginning.
 */
const MOST_ERROR = 800;

let running: AbortController | null = null;

/** One that was given up may still be ending. */
export const isStudioExporting = (): boolean => running !== null && !running.signal.aborted;

export const studioExportChannels: Feature = (app) => {
  const render = async (
    page: Page,
    { clips, songs = [], quality }: StudioExportRequest,
    { target, signal }: { target: string; signal: AbortSignal },
  ): Promise<string> => {
    // The highest percentage sent so far. Lower or equal values are dropped, and 0.996 gives 99
    // instead of 100, because the film is not yet in place while it renders.
    let told = 0;
    const onProgress = (fraction: number) => {
      const pct = Math.min(99, Math.round(fraction * 100));
      if (pct > told) push(page, 'studio-export-progress', { pct });
      told = Math.max(told, pct);
    };
    const folder = join(app.folders.userData, 'studio-export');
    const { path } = await publishFilm(app.folders, target, (work) =>
      renderFilm({ clips, songs }, work, {
        folder,
        quality: qualityOf(quality),
        signal,
        onProgress,
      }),
    );
    return path;
  };

  const exportFilm = async (
    page: Page,
    request: StudioExportRequest,
  ): Promise<StudioExportResult> => {
    if (!Array.isArray(request.clips) || request.clips.length === 0)
      return { ok: false, error: 'empty timeline' };
    // Nothing is awaited between this check and the claim below, so two requests cannot both get
    // through. The slot is held while the user is still choosing a place, too.
    if (isStudioExporting()) return { ok: false, error: 'Another film is still being exported.' };
    const own = new AbortController();
    running = own;
    // Nobody could see or cancel it any more, and the next film would have to wait.
    page.onGone(() => own.abort());
    try {
      const target = await askWhere(app, request);
      if (!target) return { ok: false, cancelled: true };
      const path = await render(page, request, { target, signal: own.signal });
      await noteFilm(app.folders, path);
      // The film is there, whether or not the system can show it.
      await app.desktop.revealPath(path).catch(() => {});
      return { ok: true, path };
    } catch (error) {
      // The signal decides, not the kind of error: whatever a stopped render throws counts as
      // cancelled.
      if (own.signal.aborted) return { ok: false, cancelled: true };
      return { ok: false, error: errorMessage(error).slice(-MOST_ERROR) };
    } finally {
      // After a cancel the next export may start while this one is still ending. Clearing the slot
      // without the comparison would then drop the newer export's controller.
      if (running === own) running = null;
    }
  };

  return {
    'studio-export-video': ({ page }, request) => exportFilm(page, request),
    'studio-export-cancel': () => {
      // Only asks for the end and does not wait for it; without a running export it does nothing
      // and still answers ok.
      running?.abort();
      return { ok: true };
    },
  };
};
