/** Data, not style: a couple keeps its colour in both themes. */
const AVATAR_COLORS = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899'] as const;

const firstLetters = (words: string[], count: number): string =>
  words
    .slice(0, count)
    .map((word) => [...word][0] ?? '')
    .join('·');

/** M·T for Maya & Tom. */
export const coupleInitials = (name: string): string => {
  const whole = name.trim();
  // “and” separates only where no letter touches it, so Sandberg stays whole; ו- does so only at
  // the start of a word.
  const people = whole.split(/\s*(?:[&+]|(?<!\p{L})and(?!\p{L})|(?<!\S)ו-)\s*/iu).filter(Boolean);
  const words = people.length > 1 ? people : whole.split(/\s+/);
  const initials = words.length > 1 ? firstLetters(words, 2) : [...whole].slice(0, 2).join('');
  return initials.toUpperCase();
};

export const avatarColor = (name: string): string => {
  let hash = 0;
  // Made unsigned at each step, so the remainder below is never negative: “abc” goes 97, 3105,
  // 96354, and 96354 % 5 = 4 picks the last colour.
  for (let at = 0; at < name.length; at += 1)
    hash = (Math.imul(hash, 31) + name.charCodeAt(at)) >>> 0;
  return AVATAR_COLORS[hash % AVATAR_COLORS.length] ?? AVATAR_COLORS[0];
};
