/** What older films and the classic media pool call their sections. */
const OLD_NAMES = new Map([
  ['zaze', 'ceremony'],
  ['hupa', 'ceremony'],
  ['dance', 'party'],
  ['outside_photoshoot', 'outdoor'],
]);

/** How section ids are compared everywhere; only the answered names are written. */
export const normalizeSectionId = (id: unknown): string => {
  const word = String(id ?? '')
    .trim()
    .toLowerCase();
  return OLD_NAMES.get(word) ?? word;
};
