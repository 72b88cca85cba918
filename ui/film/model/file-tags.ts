import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { MadeOf } from '../../../common/films/made-of.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';

/**
 * The files as the film counts them: a tag holds only while its section is there. The film itself
 * keeps it, for a section that comes back.
 */
export const withHeldTags = (files: FootageFile[], sections: Section[]): FootageFile[] => {
  const ids = new Set(sections.map(({ id }) => normalizeSectionId(id)));
  return mapSame(files, (file) =>
    file.tag && !ids.has(normalizeSectionId(file.tag)) ? { ...file, tag: null } : file,
  );
};

type Tagged = Pick<FootageFile, 'path' | 'tag' | 'moments'>;

/** The files as a film was made of them: another film was asked for with those of now. */
export const withTagsOf = (files: FootageFile[], made: Tagged[]): FootageFile[] => {
  const before = new Map(made.map((file) => [file.path, file]));
  return mapSame(files, (file) => {
    const { tag, moments } = before.get(file.path) ?? {};
    // The other film remembers its own tags, which would come back to files that nobody decided on.
    return normalizeSectionId(tag) === normalizeSectionId(file.tag)
      ? withChanges(file, { moments })
      : { ...file, tag: tag || null, moments, tagTouched: true };
  });
};

export const hasTags = ({ files, sections }: Pick<FlowState, 'files' | 'sections'>): boolean =>
  withHeldTags(files, sections).some(({ tag }) => tag);

export const fileKey = ({ path, name }: FootageFile): string => path || name;

type Footage = Pick<FlowState, 'files' | 'sections' | 'made'>;

/** Each change of a film asks for them: thousands of clips are gone through once. */
const knownFiles = new WeakMap<MadeOf, Map<string, FootageFile>>();

/** The footage of the film on the board as it was when that was made, by the files' identities. */
const filesWhenMade = (made: MadeOf | null): ReadonlyMap<string, FootageFile> => {
  if (!made) return new Map();
  const { files, sections } = made;
  const known =
    knownFiles.get(made) ??
    new Map(withHeldTags(files, sections).map((file) => [fileKey(file), file]));
  knownFiles.set(made, known);
  return known;
};

/**
 * Whether a film would be made of other footage now than the one on the board was. The clips of a section
 * that was removed since are still its own.
 */
export const haveTagsChanged = ({ files, sections, made }: Footage): boolean => {
  const then = filesWhenMade(made);
  const held = withHeldTags(files, sections);
  return files.some((file, index) => {
    const before = normalizeSectionId(then.get(fileKey(file))?.tag);
    const isWanted = before !== '' || Boolean(held[index]?.tag);
    return isWanted && before !== normalizeSectionId(file.tag);
  });
};

/** Whether other moments of its long clips are marked than when the film on the board was made. */
export const haveMarksChanged = ({ files, made }: Omit<Footage, 'sections'>): boolean => {
  const then = filesWhenMade(made);
  return files.some((file) => {
    const before = then.get(fileKey(file));
    return file.tag && before && !isSameList(file.moments ?? [], before.moments ?? []);
  });
};
