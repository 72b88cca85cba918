import type { Keeper } from '../../projects/storage/kept-value.ts';
import { NO_NOTES, type RevisionNotes } from '../model/revisions.ts';

/** The notes of one film, also after a restart. */
export interface KeptNotes {
  get(): RevisionNotes;
  /** As `get`, without holding up the page. */
  load(): Promise<RevisionNotes>;
  set(notes: RevisionNotes): void;
}

/** What was refused holds the pictures once more. */
type Pictures = Pick<RevisionNotes, 'images' | 'applied'>;

/** Pictures are written apart: with each word that is typed they would hold up the page. */
export const keepNotes = ({ keep }: Pick<Keeper, 'keep'>, job: string | null): KeptNotes => {
  const key = `tovix.corrections.v1:${job ?? 'local'}`;
  // Earlier versions wrote all of it here.
  const words = keep<Partial<RevisionNotes>>(key);
  const pictures = keep<Pictures>(`${key}:pictures`);
  return {
    get: () => ({ ...NO_NOTES, ...words.get(), ...pictures.get() }),
    load: async () => ({ ...NO_NOTES, ...(await words.load()), ...(await pictures.load()) }),
    set: ({ images, applied, ...written }) => {
      const last = pictures.get();
      if (images !== last?.images || applied !== last.applied) pictures.set({ images, applied });
      words.set(written);
    },
  };
};
