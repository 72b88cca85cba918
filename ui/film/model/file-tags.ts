import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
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

/** Which section each file belonged to at a certain moment. */
export type FileTags = Record<string, string>;

export const fileKey = ({ path, name }: FootageFile): string => path || name;

export const fileTagMap = (files: FootageFile[]): FileTags =>
  Object.fromEntries(files.map((file) => [fileKey(file), normalizeSectionId(file.tag)]));

/**
 * Whether a film would be made of other footage now than it was then. The clips of a section that was
 * removed since are still its own.
 */
export const tagsChangedSince = (
  { files, sections }: Pick<FlowState, 'files' | 'sections'>,
  then: FileTags | null,
): boolean => {
  const held = withHeldTags(files, sections);
  return files.some((file, index) => {
    const before = then && Object.hasOwn(then, fileKey(file)) ? then[fileKey(file)] : '';
    const isWanted = before !== '' || Boolean(held[index]?.tag);
    return isWanted && before !== normalizeSectionId(file.tag);
  });
};

/** Whether other moments of its long clips are marked than when the film was made. */
export const marksChangedSince = (
  files: FootageFile[],
  then: FootageFile[] | null | undefined,
): boolean => {
  const before = new Map((then ?? []).map((file) => [fileKey(file), file.moments]));
  return files.some(
    (file) =>
      file.tag &&
      before.has(fileKey(file)) &&
      !isSameList(file.moments ?? [], before.get(fileKey(file))),
  );
};
