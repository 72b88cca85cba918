/*
 * Keeps a project's script in a state store under keys that grow from one base: the base itself
 * holds the ids of the selected clips, and suffixed keys hold whole clips, music, recorders and
 * the plan. A plan comes from the stored snapshot or is built from the film's rounds. Seeding
 * writes such a plan into the store once, and the clips of the script are then read from these
 * same keys.
 */
import type { DocumentaryPlan, SpeechClip } from '../../common/films/documentary.ts';
import { parseStored, readStored } from '../shared/stored-json.ts';
import { clipsWithBounds } from './model/clips.ts';
import { documentaryPlanFromRounds, type FilmRounds } from './model/plan.ts';
import type { DocumentaryStateStore } from './project-state.ts';

/** A project's script, as it is found again when the project is opened. */

const SNAPSHOT_PREFIX = 'tovix.veloran.documentary.snapshot.';

export const snapshotKey = (base: string): string => SNAPSHOT_PREFIX + base;

export const readList = <Item>(store: Pick<DocumentaryStateStore, 'getItem'>, key: string) => {
  const list = readStored<Item[]>(store, key);
  return Array.isArray(list) ? list : [];
};

export const loadDocumentarySnapshot = (
  projectStorage: { getItem(key: string): string | null },
  base: string,
  film: FilmRounds,
): DocumentaryPlan | null => {
  const saved = parseStored<DocumentaryPlan>(projectStorage.getItem(snapshotKey(base)));
  // A snapshot with an empty clip list still counts; only one without a list gives way to the
  // rounds.
  return Array.isArray(saved?.clips) ? saved : documentaryPlanFromRounds(film);
};

/** The clips of the script: those added by hand, then the plan's own that are still selected. */
export const selectedDocumentaryClips = (
  store: DocumentaryStateStore,
  base: string,
  plan: DocumentaryPlan | null,
): SpeechClip[] => {
  const returned = readList<SpeechClip>(store, `${base}:returned`);
  // After seeding, the same ids stand in both lists; without this set each clip would appear
  // twice.
  const returnedIds = new Set(returned.map(({ id }) => id));
  const selected = new Set(readList<string>(store, base));
  return [
    ...returned,
    ...clipsWithBounds(plan).filter(({ id }) => selected.has(id) && !returnedIds.has(id)),
  ];
};

/** Gives a project its script back; true when it had none of its own yet. */
export const seedDocumentaryState = (
  store: DocumentaryStateStore,
  base: string,
  typesKey: string,
  plan: DocumentaryPlan | null,
): boolean => {
  // Even an empty selection is stored as "[]", which is not null, so a user who deselected
  // everything does not get the script seeded again.
  if (!Array.isArray(plan?.clips) || store.getItem(base) !== null) return false;
  const put = (key: string, value: unknown) => store.setItem(key, JSON.stringify(value));
  const [musicKey, recordersKey] = [`${base}:music`, `${base}:recorders`];
  // Asks hasItem, not getItem: a key that was removed reads as null but remains the user's
  // decision.
  if (!store.hasItem(musicKey) && typeof plan.music === 'string')
    store.setItem(musicKey, plan.music);
  if (!store.hasItem(recordersKey) && Array.isArray(plan.recorders))
    put(recordersKey, plan.recorders);

  const clips = clipsWithBounds(plan);
  const ids = clips.map(({ id }) => id);
  put(`${base}:returned`, clips);
  put(base, ids);
  put(`${base}:seen-options`, ids);
  // Choices in the store win over the plan's own. Removed music becomes an empty string and
  // removed recorders an empty list, so neither falls back to what the plan had.
  put(`${base}:plan`, {
    ...plan,
    ...(store.hasItem(musicKey) && { music: store.getItem(musicKey) ?? '' }),
    ...(store.hasItem(recordersKey) && { recorders: readList(store, recordersKey) }),
  });
  if (!store.getItem(typesKey)) put(typesKey, plan.types ?? []);
  return true;
};
