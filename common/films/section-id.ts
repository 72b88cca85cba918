/** What older films and the media pool call their sections. */
const OLD_NAMES = new Map([
  ['zaze', 'ceremony'],
  ['hupa', 'ceremony'],
  ['dance', 'party'],
  ['outside_photoshoot', 'outdoor'],
]);

/** The one name of a section, for comparing and for all that is written. */
export const normalizeSectionId = (id: unknown): string => {
  const word = String(id ?? '')
    .trim()
    .toLowerCase();
  return OLD_NAMES.get(word) ?? word;
};
