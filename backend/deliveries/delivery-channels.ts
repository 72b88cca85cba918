/*
 * Hands a page's calls about finished films to the functions that do the work, with the
 * application's folders where they need them. Failures of the HD path and of the film copy come
 * back as `ok: false` with a text; the other calls pass theirs on as a rejection.
 */
import { errorMessage } from '../../common/coded-error.ts';
import type { Feature } from '../channels.ts';
import { failureText } from '../tools/failure-text.ts';
import { copyFilm } from './film-copies.ts';
import { findHdFilm } from './hd-paths.ts';
import { joinClips } from './timeline-video.ts';
import { findCopy, isFilmThere } from './written-films.ts';

export const deliveryChannels: Feature = (app) => ({
  'is-film-there': (_caller, film) => isFilmThere(app.folders, film),
  'find-film-copy': (_caller, moviePath) => findCopy(app.folders, moviePath),
  'hd-output-path': async (_caller, film) => {
    try {
      return { ok: true, ...(await findHdFilm(app.folders, film)) };
    } catch (error) {
      return { ok: false, error: errorMessage(error) };
    }
  },
  'export-draft-movie': async (_caller, film) => {
    try {
      return await copyFilm(app, film);
    } catch (error) {
      return { ok: false, error: failureText(error, 'The film could not be saved.') };
    }
  },
  'export-timeline-video': (_caller, film) => joinClips(film),
});
