/*
 * Joins a saved project with the CRM record of its couple and gives rows values that are ready to
 * show, plus functions to change them. Both lookups subscribe to the records store, so a patch to
 * the book comes back as a new render.
 */
import { useStore } from 'zustand';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { localFilmOf } from '../../shared/local-film.ts';
import type { CrmBook } from './crm-records.ts';
import {
  type CrmRecord,
  coupleKeyOf,
  coupleNameOf,
  coupleOf,
  crmStatusOf,
  deliveredDayOf,
  filmLengthOf,
  formatFilmLength,
  nextCrmStatus,
  revisionsOf,
} from './model/records.ts';

export type SavedProject = LegacyProject & { id: string; weddingId?: string; isFilm?: true };

/** What the rows of a couple show, and how they change it. */
export const useCouple = (project: SavedProject, { records, patch }: CrmBook) => {
  const record = useStore(records, (all) => coupleOf(all, project));
  // Looked up by the project's own id, as the film's length belongs to this project, while the
  // record above may be found through the couple.
  const measured = useStore(records, (all) => all[project.id]);
  const film = localFilmOf(project);
  // The key is worked out from the records as they are at the time of the change, not as they were
  // at the last render.
  const change = (changes: CrmRecord) => patch(coupleKeyOf(records.getState(), project), changes);
  return {
    name: coupleNameOf(record),
    weddingDate: record?.weddingDate ?? null,
    status: crmStatusOf(record),
    deliveredDay: deliveredDayOf(record),
    revisions: revisionsOf(record),
    film,
    filmTitle: film?.path ?? 'No rendered film yet',
    filmLength: formatFilmLength(filmLengthOf(project, measured)) || '—',
    change,
    changeStatus: () => change(nextCrmStatus(record)),
  };
};
