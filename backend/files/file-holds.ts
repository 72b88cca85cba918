import { lendBytes } from './file-bytes.ts';

/** Whether a file holds one of the texts: far faster than parsing the thousands that do not. */
export const fileHolds = (file: string, texts: string[]): boolean => {
  const bytes = lendBytes(file);
  return texts.some((text) => bytes.includes(text));
};
