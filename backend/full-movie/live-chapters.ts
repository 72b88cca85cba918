/*
 * Offers pages three channels: prepare or render a chapter, cancel that work, and discard a film
 * made for an export. The same request serves both steps: without a prepared chapter it makes one
 * in a new folder, with one it renders the film. Requests are checked first, then run as work
 * belonging to the page and key, and failures come back as a message. A set of held folders keeps
 * the clearing of old chapters away from those in use, while films for an export are registered to
 * their page and go when it does.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, isAbsolute, join, resolve, sep } from 'node:path';
import type { LiveChapterRequest } from '../../common/bridge/live-chapters.ts';
import { liveSourceFiles } from '../../common/films/live-source-plan.ts';
import type { Page } from '../../shell/types.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { noteFilm } from '../deliveries/written-films.ts';
import { failureText } from '../tools/failure-text.ts';
import { clearLeftExports, createLiveExportCache, markForExport } from './live-export-cache.ts';
import { createPageWork } from './page-work.ts';
import { prepareLive } from './prepare-live.ts';
import { renderLive } from './render-live.ts';
import { clearUnneeded } from './unneeded-files.ts';

/** The chapters that are being prepared or rendered. */
const chapterWork = createPageWork();

const isPath = (path: unknown): path is string => typeof path === 'string' && isAbsolute(path);

/**
 * The path is resolved first, so '..' can't lead out unnoticed. The separator keeps a neighbour
 * such as 'live-chapters-old' from matching, and also means that the folder is not inside itself.
 */
const isInside = (folder: string, path: unknown): boolean =>
  isPath(path) && resolve(path).startsWith(folder + sep);

const refusalOf = ({ files, recorders = [] }: LiveChapterRequest): string | null => {
  const count = Array.isArray(files) ? files.length : 0;
  if (count < 1 || count > 100) return 'Choose between 1 and 100 video files.';
  if (!Array.isArray(recorders) || recorders.length > 5) return 'Choose up to 5 recorder files.';
  // Only the video files must exist here. A recorder needs no more than an absolute path, and one
  // that is missing shows up while preparing.
  const isHere = [...files, ...recorders].every(isPath) && files.every((file) => existsSync(file));
  return isHere ? null : 'Connect the drive with the original files.';
};

const NOT_PREPARED = 'This chapter could not be prepared. Check the source files.';

/** Its original files are all that is asked for: the film is needed for an export only. */
const playsItself = ({ files, prepared }: LiveChapterRequest): boolean => {
  const sources = liveSourceFiles(prepared);
  // Number and order both count: the same files in another order need a render of their own.
  return (
    sources.length === files.length && sources.every(({ path }, index) => path === files[index])
  );
};

/** The page has its record saved long before. */
const SAVED_MS = 10 * 60_000;

/** The pages whose films for an export are removed with them. */
const watched = new WeakSet<Page>();

export const liveChapterChannels: Feature = (app) => {
  const folder = join(app.folders.userData, 'live-chapters');
  const exports = createLiveExportCache(folder);
  // Starts as soon as the channels are set up. An export waits for it before it marks a folder,
  // which could otherwise be taken for one left from an earlier run.
  const cleared = clearLeftExports(folder);
  /** Folders that are worked in, and those with films: a whole movie may wait for hours for its others. */
  const held = new Set<string>();

  /** The chapter that was prepared before, and those of removed projects. */
  const clear = (): void => {
    const clearing = { userData: app.folders.userData, folders: ['live-chapters'] };
    clearUnneeded({
      ...clearing,
      isKept: (path) => held.has(path),
      youngerMs: SAVED_MS,
    }).catch((error) => console.error('[full-movie] old chapters stay:', error));
  };

  const keepForExport = (page: Page, movie: string) => {
    exports.register(page.id, movie);
    // One listener per page is enough, since it releases all films registered to that page.
    if (watched.has(page)) return;
    watched.add(page);
    page.onGone(() => exports.releaseOwner(page.id));
  };

  const work = async (page: Page, request: LiveChapterRequest, signal: AbortSignal) => {
    const { key, files, recorders = [], prepared } = request;
    const outputDir = join(folder, randomUUID());
    let told = 0;
    const onProgress = (fraction: number) => {
      // After 12 a report of 12.05 is dropped and one of 12.2 is sent. 100 passes in any case, so
      // the page learns of the end.
      const pct = 100 * fraction;
      // More often than every thousandth nobody sees a change.
      if (pct < 100 && pct - told < 0.1) return;
      told = pct;
      push(page, 'live-chapter-progress', { key, pct });
    };
    try {
      // Held before the work starts, so that another chapter that finishes meanwhile can't clear
      // this folder. A render's folder stays held afterwards too.
      held.add(prepared?.outputDir ?? outputDir);
      if (!prepared) {
        const result = await prepareLive({ files, recorders, outputDir }, { signal, onProgress });
        // From here the age limit protects the new chapter until a saved project names it.
        held.delete(outputDir);
        clear();
        return result;
      }
      const isForExport = playsItself(request);
      if (isForExport) {
        await cleared;
        held.add(outputDir);
        await markForExport(outputDir);
      }
      // The film for an export goes into its own marked folder, so it can be thrown away without
      // touching the prepared chapter.
      const chapter = isForExport ? { ...prepared, sourceLinked: true, outputDir } : prepared;
      const rendered = await renderLive(chapter, { signal, onProgress });
      const { moviePath } = rendered;
      // A single clip may be answered with its own path. It then lies outside this folder and must
      // not be registered, or discarding the export would concern the source file; only the empty
      // marked folder is removed.
      if (isForExport && moviePath && dirname(moviePath) === outputDir)
        keepForExport(page, moviePath);
      else if (isForExport) await rm(outputDir, { recursive: true, force: true });
      else if (moviePath)
        await noteFilm(app.folders, moviePath, {
          sources: prepared.preparedFiles.map(({ path }) => path),
        });
      return rendered;
    } catch (error) {
      // This is the folder made up for this request, never that of the prepared chapter, so a
      // failed render costs no finished sounds. It may not exist yet, which force allows.
      await rm(outputDir, { recursive: true, force: true });
      throw error;
    }
  };

  return {
    'live-chapter-prepare': async ({ page }, request) => {
      const { key, prepared } = request;
      if (chapterWork.isRunning(page, key))
        return { ok: false, error: 'This chapter is already processing.' };
      const error = refusalOf(request);
      if (error) return { ok: false, error };
      // A render never writes outside the chapters' folder.
      if (prepared && !playsItself(request) && !isInside(folder, prepared.outputDir))
        return { ok: false, error: 'Add this chapter to the film first.' };
      return chapterWork.run(page, key, async (signal) => {
        try {
          return { ok: true, ...(await work(page, request, signal)) };
        } catch (failure) {
          // Aborting can surface as nearly any error, so the signal decides what the page is told.
          return {
            ok: false,
            error: signal.aborted ? 'Cancelled' : failureText(failure, NOT_PREPARED),
          };
        }
      });
    },
    'live-chapter-cancel': ({ page }, key) => chapterWork.cancel(page, key),
    'live-chapter-discard-export': ({ page }, movie) => exports.release(page.id, movie),
  };
};
