import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';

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
