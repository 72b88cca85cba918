import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import { flowShape } from '../../common/films/flow-shape.ts';
import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import { mergeFlowSnapshots } from '../projects/library/flow-copies.ts';
import type { ProjectStorage } from '../projects/storage/project-storage.ts';
import type { ChapterOfMovie } from '../service/job-settings.ts';
import { chapterKey, createFilmKeys, type FilmKeys } from './keys.ts';
import { STEP_ORDER_VERSION, stepIndexOf } from './model/steps.ts';
import { restoreFilm } from './record.ts';

/** Where a film lies while it is worked on, and what it is there. */
export interface FilmPlace extends FilmKeys {
  /** What is kept beside the film, such as its board's arrangement, is called so here. */
  nameOf(base: string): string;
  /** That name for the signed-in account alone. */
  keyOf(base: string): string;
  /** The film as it was left. */
  read(): FlowState;
  /** What the film's cloud job says of the full movie that it is for; null: it is for none. */
  chapter(): ChapterOfMovie | null;
}

export interface Account {
  storage: ProjectStorage;
  getUserId: () => string | null;
}

/** An unreadable film is not begun anew: the new one would be saved over it. */
const parseFilm = (text: string | null, storage: ProjectStorage): StoredFlow | null => {
  try {
    const film = JSON.parse(text || 'null');
    if (film !== null && !flowShape(film)) throw new Error('Not a film');
    return film;
  } catch (error) {
    if (storage.available) throw error;
    return null;
  }
};

/** The one highlights film that an account works on; `restored` is that film, where it is known. */
export const highlightsPlace = (
  { storage, getUserId }: Account,
  restored: FlowState | null = null,
): FilmPlace => {
  const { userScopedKey } = createFilmKeys(storage, getUserId);
  return {
    userScopedKey,
    nameOf: (base) => base,
    keyOf: userScopedKey,
    read: () =>
      restored ?? restoreFilm(parseFilm(storage.getItem(userScopedKey(FLOW_KEY)), storage) ?? {}),
    chapter: () => null,
  };
};

export interface ChapterFilm {
  /** Stays the same for the chapter's life, whatever it is called. */
  storageId: string;
  /** The film as the full movie's own record has it. */
  saved?: StoredFlow | null;
  /** The full movie was opened from the saved projects, and has looked after its jobs. */
  isReopened?: boolean;
  /** Asked for each cloud job: a chapter may be renamed. */
  chapter(): ChapterOfMovie;
}

const copyToOpen = (
  read: () => StoredFlow | null,
  { saved, isReopened }: ChapterFilm,
): StoredFlow => {
  if (saved && isReopened) return mergeFlowSnapshots(saved);
  const stored = read();
  if (!saved) return stored ?? {};
  const hasOtherJob = saved.cloudJobId && saved.cloudJobId !== stored?.cloudJobId;
  const isNewer = (saved.sharedModeRevision ?? 0) > (stored?.sharedModeRevision ?? 0);
  return stored && !hasOtherJob && !isNewer ? stored : saved;
};

/** The film of one chapter: a full movie has several of them open, beside the highlights. */
export const chapterPlace = ({ storage, getUserId }: Account, film: ChapterFilm): FilmPlace => {
  const { userScopedKey } = createFilmKeys(storage, getUserId);
  const nameOf = (base: string) => chapterKey(base, film.storageId);
  const keyOf = (base: string) => userScopedKey(nameOf(base));
  return {
    userScopedKey,
    nameOf,
    keyOf,
    read: () => {
      const stored = copyToOpen(() => parseFilm(storage.getItem(keyOf(FLOW_KEY)), storage), film);
      const hasFilm = Boolean(stored.cloudJobId || stored.review);
      return restoreFilm({
        ...stored,
        chapterStorageId: film.storageId,
        stepIndex: stepIndexOf(hasFilm ? 'grid' : 'assign'),
        stepOrderVersion: STEP_ORDER_VERSION,
      });
    },
    chapter: film.chapter,
  };
};
