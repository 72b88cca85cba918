import { deliveryName } from '../../../common/delivery-name.ts';
import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { desktopBridge } from '../../bridge.ts';
import { savedFilmSources } from '../../projects/jobs/job-sources.ts';
import { takeBackFailure, tellFailure } from '../../projects/results/failed-exports.ts';
import { revealInFolder } from '../../projects/results/reveal.ts';
import { useSavedFilms } from './saved-films.ts';

const exportFilm = async (
  film: WrittenFilm,
  { id, name }: { id?: string; name: string },
): Promise<void> => {
  const suggestedName = deliveryName({ projectName: name, label: 'Highlights' });
  const told = { name: name || suggestedName, failure: 'Film export failed' };
  takeBackFailure(told);
  const sources = await savedFilmSources((saved) => saved.id === id);
  const copy = await desktopBridge()
    ?.exportDraftMovie({ moviePath: film.path, sources, suggestedName })
    .catch(() => null);
  if (!copy?.ok) await tellFailure({ ...told, reason: copy?.error, files: [] });
};

/**
 * Shows the film that a couple is sent, under its own name. The rounds of a highlights film lie among all
 * couples' drafts: one that was not exported yet, or was moved away since, is exported now.
 */
export const sendProjectFilm = async (
  { id, name = '' }: { id?: string; name?: string },
  film: WrittenFilm | null,
): Promise<void> => {
  const isDraft = useSavedFilms.getState().films.some((saved) => saved.id === id);
  if (!film || !isDraft) return revealInFolder(film);
  const copy = await desktopBridge()
    ?.findFilmCopy(film.path)
    .catch(() => null);
  if (copy) revealInFolder(copy);
  else await exportFilm(film, { id, name });
};
