/** Which of the pages' storage keys live in the owner's store on disk, and whose they are. */

const PROJECTS_LIST = 'tovix.veloran.projects.v1';
/** The film that is worked on, and what its chapters' keys begin with. */
export const FLOW_KEY = 'tovix.veloran.flow.v2';
export const CHAPTER_FLOW_PREFIX = `${FLOW_KEY}.chapter.`;

export const isVeloranKey = (key: string): boolean => key.startsWith('tovix.veloran.');

/** Too large for a page's own storage: notes hold pictures. */
const OTHER_DISK_PREFIXES = [
  'tovix.analysisReuse.v1.',
  'tovix.corrections.v1:',
  'tovix.preferences.v1.',
];

export const isDiskKey = (key: unknown): key is string =>
  typeof key === 'string' &&
  (isVeloranKey(key) || OTHER_DISK_PREFIXES.some((prefix) => key.startsWith(prefix)));

export const isProjectsListKey = (key: string): boolean =>
  key === PROJECTS_LIST || key.startsWith(`${PROJECTS_LIST}.`);

/** The account that a key names, if any. */
const keyOwner = (key: string): string | null => /[.:](usr_[A-Za-z0-9_-]+)/.exec(key)?.[1] ?? null;

export const isForeignKey = (key: string, ownerId: string): boolean => {
  const owner = keyOwner(key);
  return owner !== null && owner !== ownerId;
};
