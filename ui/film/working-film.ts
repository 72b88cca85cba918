import type { StorageEntry } from '../../common/projects/disk-store.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import type { ProjectStorage, StorageWrites } from '../projects/storage/project-storage.ts';
import { parseStored } from '../shared/stored-json.ts';
import { BOARD_LAYOUT_KEY, type FilmKeys, POOL_SECTIONS_KEY } from './keys.ts';
import { type FlowStepId, stepIndexOf } from './model/steps.ts';

export type WorkingFilm = Pick<ProjectRecord, 'flow' | 'boardLayout' | 'poolSections'>;

/** Puts a project where the flow begins from; without one it begins with an empty film. */
export const putWorkingFilm = (
  writes: Pick<StorageWrites, 'setItem' | 'removeItem'>,
  { userScopedKey }: FilmKeys,
  project: WorkingFilm | null,
): void => {
  const put = (key: string, value: unknown): void => {
    const place = userScopedKey(key);
    // A page that began without the stored film removes only what it has written: the film before
    // would come back with the next page.
    writes.setItem(place, JSON.stringify(value ?? null));
    if (value === null || value === undefined) writes.removeItem(place);
  };
  put(FLOW_KEY, project?.flow);
  put(BOARD_LAYOUT_KEY, project?.boardLayout);
  put(POOL_SECTIONS_KEY, project?.poolSections);
};

/** The film that the flow would begin with, where it is not open. */
export const readWorkingFilm = async (
  storage: Pick<ProjectStorage, 'readItem'>,
  { userScopedKey }: FilmKeys,
): Promise<WorkingFilm | null> => {
  const [flow, boardLayout, poolSections] = await Promise.all(
    [FLOW_KEY, BOARD_LAYOUT_KEY, POOL_SECTIONS_KEY].map(async (key) =>
      parseStored(await storage.readItem(userScopedKey(key))),
    ),
  );
  return flow ? ({ flow, boardLayout, poolSections } as WorkingFilm) : null;
};

/** To be seen there, whatever step it was left on. */
export const atStep = <Film extends WorkingFilm>(film: Film, step?: FlowStepId): Film =>
  step ? { ...film, flow: { ...film.flow, stepIndex: stepIndexOf(step) } } : film;

/** The same as texts: to make them of a large film takes a while. */
export const workingFilmEntries = (
  { userScopedKey }: FilmKeys,
  { flow, boardLayout, poolSections }: WorkingFilm,
): StorageEntry[] => [
  [userScopedKey(FLOW_KEY), JSON.stringify(flow)],
  [userScopedKey(BOARD_LAYOUT_KEY), JSON.stringify(boardLayout ?? null)],
  [userScopedKey(POOL_SECTIONS_KEY), JSON.stringify(poolSections ?? null)],
];
