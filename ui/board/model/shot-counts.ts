import type { ContractSlot } from '../../../common/films/song-contract.ts';
import { type FilmEntry, slotsBySection } from './film-entries.ts';

/**
 * A film can be built when each section has as many shots as its music has places for them. A shot
 * that is marked for replacement keeps its place for the one that comes.
 */

export interface ShotCounts {
  total: number;
  sections: { sectionId: string; count: number }[];
}

type Shot = Pick<FilmEntry, 'sectionId'>;

const countsBySection = (entries: Shot[]): Map<string, number> => {
  const counts = new Map<string, number>();
  for (const { sectionId } of entries) counts.set(sectionId, (counts.get(sectionId) ?? 0) + 1);
  return counts;
};

const positive = (sections: ShotCounts['sections']): ShotCounts => {
  const counted = sections.filter(({ count }) => count > 0);
  return { total: counted.reduce((total, { count }) => total + count, 0), sections: counted };
};

export const missingShots = (entries: Shot[], slots: ContractSlot[]): ShotCounts => {
  const shots = countsBySection(entries);
  return positive(
    [...slotsBySection(slots)].map(([sectionId, own]) => ({
      sectionId,
      count: own.length - (shots.get(sectionId) ?? 0),
    })),
  );
};

export const extraShots = (entries: Shot[], slots: ContractSlot[]): ShotCounts => {
  const places = slotsBySection(slots);
  return positive(
    [...countsBySection(entries)].map(([sectionId, shots]) => ({
      sectionId,
      count: shots - (places.get(sectionId)?.length ?? 0),
    })),
  );
};
