import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import { mapSame } from '../../shared/keep-identity.ts';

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

export const hasTags = ({ files, sections }: Pick<FlowState, 'files' | 'sections'>): boolean =>
  withHeldTags(files, sections).some(({ tag }) => tag);

/** Which section each file belonged to at a certain moment. */
export type FileTags = Record<string, string>;

export const fileKey = ({ path, name }: FootageFile): string => path || name;

export const fileTagMap = (files: FootageFile[]): FileTags =>
  Object.fromEntries(files.map((file) => [fileKey(file), normalizeSectionId(file.tag)]));

/** Whether a film would be made of other footage now than it was then. */
export const tagsChangedSince = (files: FootageFile[], then: FileTags | null): boolean =>
  files.some((file) => {
    const before = then && Object.hasOwn(then, fileKey(file)) ? then[fileKey(file)] : undefined;
    return before === undefined ? Boolean(file.tag) : before !== normalizeSectionId(file.tag);
  });
