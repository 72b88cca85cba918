import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { FullMovieExportRequest } from '../../common/bridge/full-movie.ts';
import { errorMessage } from '../../common/coded-error.ts';
import type { Page } from '../../shell/types.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { askForFilm, assertNoSource } from '../deliveries/film-target.ts';
import { fileName, firstFree } from '../deliveries/free-names.ts';
import { clearKilledFilms, publishFilm } from '../deliveries/publish-film.ts';
import { noteFilm } from '../deliveries/written-films.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { localProjectPath, readOwnedLocalProject } from '../projects/project-owner-policy.ts';
import { failureText } from '../tools/failure-text.ts';
import { joinChapters } from './join-chapters.ts';

const NOT_EXPORTED = 'The export did not finish. Check the chosen folder and try again.';

/** Ends the export that was begun last. */
let latest = new AbortController();
/** By the movies that are exported. */
const running = new Map<string | undefined, AbortController>();

/** Asks where to, once for each film, and never for the place of a file that it is made of. */
const createPlaces = (app: Application, written: Set<string>) => {
  /** By movie and place: whether its user was asked to replace a film there. */
  const chosen = new Map<string, boolean>();
  const take = (path: string, { replaces }: { replaces: boolean }): string => {
    const isThere = (other: string) => !(replaces && other === path) && existsSync(other);
    const place = firstFree(path, (other) => written.has(other) || isThere(other));
    written.add(place);
    return place;
  };
  return async (request: FullMovieExportRequest): Promise<string | null> => {
    const { films, file, projectId, isEarly, suggestedName = 'Tovix Full Movie' } = request;
    const sources = [...films.map(({ path }) => path), ...(request.sources ?? [])];
    const choiceOf = (path: string) => JSON.stringify([projectId, path]);
    // A page names no place that its user did not choose.
    const replaces = file === undefined ? undefined : chosen.get(choiceOf(file));
    if (file !== undefined && replaces !== undefined) {
      chosen.delete(choiceOf(file));
      if (replaces) await assertNoSource(file, sources);
      // Chapters may take hours to be made: another film lies there by now, or is being written.
      return take(file, { replaces });
    }
    const name = fileName(suggestedName);
    const target = await askForFilm(app, {
      title: 'Export full movie',
      defaultPath: join(app.folders.desktop, `${name}.mp4`),
      filter: { name: 'Video', extensions: ['mp4'] },
      sources,
    });
    if (target && isEarly) chosen.set(choiceOf(target), existsSync(target));
    if (!target || isEarly) return target;
    // Two movies of one day have the same name, and nobody sees the first film before it is whole.
    return take(target, { replaces: true });
  };
};

/** Lists show the film with its project, whatever its page shows when it is there. */
const giveToProject = (app: Application, projectId: string | undefined, film: string): void => {
  const owner = app.credentials.currentLocalProjectOwnerId();
  const file = localProjectPath(join(app.folders.userData, 'saved_projects'), projectId);
  const project = file && owner ? readOwnedLocalProject(file, owner) : null;
  if (!file || !project) return;
  try {
    atomicWrite(file, JSON.stringify({ ...project, outputPath: film }));
    push(app.mainWindow()?.page, 'projects-changed');
  } catch (error) {
    console.error('[full-movie] the project does not know its film:', errorMessage(error));
  }
};

const refusalOf = ({ films, isEarly }: FullMovieExportRequest): string | null => {
  if (films.length === 0 && !isEarly) return 'No finished chapter film to export';
  const areHere = films.every(({ path }) => path && existsSync(path));
  return areHere ? null : 'Connect the drive with all selected chapter films.';
};

export const wholeFilmExportChannels: Feature = (app) => {
  /** Where films are being written; they are there once they are whole. */
  const written = new Set<string>();
  clearKilledFilms(app.folders).catch((error) => console.error('[full-movie]', error));
  const placeOf = createPlaces(app, written);

  const write = async (
    page: Page,
    { films, projectId }: FullMovieExportRequest,
    { target, cancel }: { target: string; cancel: AbortController },
  ): Promise<string> => {
    let told = 0;
    const tell = (pct: number) => {
      if (pct <= told) return;
      told = pct;
      push(page, 'full-movie-export-progress', { pct, projectId });
    };
    try {
      const { path } = await publishFilm(app.folders, target, (work) =>
        joinChapters(films, {
          ...{ target: work, signal: cancel.signal },
          onProgress: (fraction) => tell(Math.min(99, Math.round(100 * fraction))),
        }),
      );
      tell(100);
      return path;
    } finally {
      written.delete(target);
    }
  };

  return {
    'full-movie-export': async ({ page }, request) => {
      const refusal = refusalOf(request);
      if (refusal) return { ok: false, error: refusal };
      const cancel = new AbortController();
      latest = cancel;
      running.set(request.projectId, cancel);
      try {
        const target = await placeOf(request);
        if (!target) return { ok: true, canceled: true };
        if (request.isEarly) return { ok: true, file: target };
        const file = await write(page, request, { target, cancel });
        const { projectId: madeFor, madeOf: sources } = request;
        await noteFilm(app.folders, file, { madeFor, sources });
        giveToProject(app, request.projectId, file);
        // The film is there, whether or not the system can show it.
        await app.desktop.revealPath(file).catch(() => {});
        return { ok: true, file };
      } catch (error) {
        if (cancel.signal.aborted) return { ok: false, error: 'Export cancelled' };
        console.error('[full-movie] the export failed:', errorMessage(error));
        return { ok: false, error: failureText(error, NOT_EXPORTED) };
      } finally {
        if (running.get(request.projectId) === cancel) running.delete(request.projectId);
      }
    },
    'full-movie-export-cancel': (_event, projectId) => {
      (projectId === undefined ? latest : running.get(projectId))?.abort();
      return { ok: true };
    },
  };
};
