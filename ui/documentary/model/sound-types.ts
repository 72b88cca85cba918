/*
 * Keeps the choice of sound types within the known ones. Lists come in as unknown: what is no
 * array counts as empty, and unknown entries are dropped.
 */
import type { SoundType } from '../../../common/films/documentary.ts';

/**
 * This order is also the order of the label.
 */
export const documentarySoundTypes: readonly SoundType[] = ['Vows', 'Speeches', 'Interviews'];

const isSoundType = (entry: unknown): entry is SoundType =>
  documentarySoundTypes.includes(entry as SoundType);

const listOf = (list: unknown): unknown[] => (Array.isArray(list) ? list : []);

/** In their fixed order. */
export const chosenSoundTypes = (list: unknown): SoundType[] =>
  documentarySoundTypes.filter((type) => listOf(list).includes(type));

/** A film has one at most. */
export const singleSoundType = (list: unknown): SoundType[] =>
  listOf(list).filter(isSoundType).slice(0, 1);

export const soundTypesLabel = (list: unknown): string =>
  chosenSoundTypes(list).join(' / ') || 'Interviews';

export const toggleSoundType = (
  current: unknown,
  type: SoundType,
  available: readonly SoundType[],
): SoundType[] => {
  // An unavailable type changes nothing but the length: of several chosen types the first known
  // one stays.
  if (!available.includes(type)) return singleSoundType(current);
  return listOf(current).includes(type) ? [] : [type];
};
