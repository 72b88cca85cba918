import { NO_NOTES, type NotePicture, type RevisionNotes } from '../../kit/notes/model/notes.ts';
import type { Keeper } from '../../projects/storage/kept-value.ts';
import { parseStored } from '../../shared/stored-json.ts';
import { sentNotes } from '../model/revisions.ts';

/** The notes of one film, also after a restart. */
export interface KeptNotes {
  get(): RevisionNotes;
  /** As `get`, without holding up the page. */
  load(): Promise<RevisionNotes>;
  set(notes: RevisionNotes): void;
}

type Words = Omit<Partial<RevisionNotes>, 'images'> & {
  /** Where its pictures are kept, in their order. */
  places?: number[];
};

/** Earlier versions kept all pictures as one, and with what was refused once more. */
type EarlierNotes = Partial<RevisionNotes>;

const takeOver = (notes: EarlierNotes): RevisionNotes => {
  const refused = parseStored<[string, NotePicture[]]>(notes.applied ?? null);
  const [text, images] = Array.isArray(refused) ? refused : [];
  const applied = text !== undefined && images ? sentNotes({ text, images }) : undefined;
  return { ...NO_NOTES, ...notes, applied };
};

const isSame = (one: NotePicture | null, { name, data }: NotePicture): boolean =>
  one?.name === name && one.data === data;

/** Each picture is written apart, and once: they are so large that they would hold up the page. */
export const keepNotes = ({ keep }: Pick<Keeper, 'keep'>, job: string | null): KeptNotes => {
  const key = `tovix.corrections.v1:${job ?? 'local'}`;
  const words = keep<Words>(key);
  const earlier = keep<EarlierNotes | null>(`${key}:pictures`);
  const pictureAt = (place: number) => keep<NotePicture | null>(`${key}:picture:${place}`);

  const get = (): RevisionNotes => {
    const { places, ...written } = words.get() ?? {};
    if (!places) return takeOver({ ...written, ...earlier.get() });
    return { ...NO_NOTES, ...written, images: places.flatMap((at) => pictureAt(at).get() ?? []) };
  };

  return {
    get,
    load: async () => {
      const { places } = (await words.load()) ?? {};
      await Promise.all((places?.map(pictureAt) ?? [earlier]).map((kept) => kept.load()));
      return get();
    },
    set: ({ images, ...written }) => {
      const before = words.get()?.places;
      const known = images.map((picture) =>
        before?.find((place) => isSame(pictureAt(place).get(), picture)),
      );
      const free = [...images.keys()].filter((place) => !known.includes(place));
      const places = images.map((picture, index) => {
        const place = known[index] ?? (free.shift() as number);
        if (place !== known[index]) pictureAt(place).set(picture);
        return place;
      });
      for (const place of before ?? []) if (!places.includes(place)) pictureAt(place).set(null);
      if (!before) earlier.set(null);
      words.set({ ...written, places });
    },
  };
};
