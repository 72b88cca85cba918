import { errorMessage } from '../../common/coded-error.ts';
import type { Feature } from '../channels.ts';
import { usableCachedMovie } from '../renders/timeline-cache.ts';
import { failureText } from '../tools/failure-text.ts';
import { copyFilm } from './film-copies.ts';
import { hdPathOf, noteHdFilm, wasHdFilmMade } from './hd-paths.ts';
import { joinClips } from './timeline-video.ts';

export const deliveryChannels: Feature = (app) => ({
  'hd-output-path': (_caller, film) => {
    try {
      const outPath = hdPathOf(app.folders, film);
      const exists = usableCachedMovie(outPath);
      if (exists) noteHdFilm(app.folders, outPath);
      return { ok: true, outPath, exists, wasMade: wasHdFilmMade(app.folders, outPath) };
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
