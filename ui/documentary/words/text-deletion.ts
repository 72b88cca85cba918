import { wordsText } from '../model/words.ts';

/** Characters of a text. */
export interface TextSpan {
  start: number;
  end: number;
}

/** How many characters two texts share at their beginning. */
export const sharedStart = (one: string, other: string): number => {
  const most = Math.min(one.length, other.length);
  let length = 0;
  while (length < most && one[length] === other[length]) length += 1;
  return length;
};

const reversed = (text: string): string => text.split('').reverse().join('');

const without = (text: string, { start, end }: TextSpan): string =>
  text.slice(0, start) + text.slice(end);

/** What was taken out of a text in one piece; null after any other change. */
const deletedSpan = (before: string, after: string, hint?: TextSpan | null): TextSpan | null => {
  if (after.length >= before.length) return null;
  // Of two equal words the texts alone don't tell which one is gone.
  if (hint && without(before, hint) === after) return hint;
  const start = sharedStart(before, after);
  const end = before.length - sharedStart(reversed(before), reversed(after.slice(start)));
  return without(before, { start, end }) === after ? { start, end } : null;
};

/**
 * The words that are left when a part of their text was deleted: one that lost a character is gone
 * whole. Null when the text was changed in another way, or no word or every word is gone.
 */
export const wordsAfterTextDeletion = <Word extends { text: string }>(
  words: Word[],
  text: string,
  deleted?: TextSpan | null,
): Word[] | null => {
  const before = wordsText(words);
  if (text === before) return words;
  const span = deletedSpan(before, text, deleted);
  if (!span) return null;
  let next = 0;
  const left = words.filter((word) => {
    const start = next;
    const end = start + word.text.length;
    next = end + 1;
    return start >= span.end || end <= span.start;
  });
  return left.length > 0 && left.length < words.length ? left : null;
};
