const OLD_NAMES = new Map([
  ['zaze', 'ceremony'],
  ['hupa', 'ceremony'],
  ['dance', 'party'],
]);

/** How flows and boards compare section ids; stored films may hold any of the old names. */
export const normalizeSectionId = (id: unknown): string => {
  const word = String(id ?? '')
    .trim()
    .toLowerCase();
  return OLD_NAMES.get(word) ?? word;
};
