/** Endings of what cameras film: dialogs, folders and drops take the same files. */
export const FOOTAGE_ENDINGS = [
  ...['mp4', 'mov', 'm4v', 'mkv', 'avi', 'webm'],
  ...['mxf', 'mts', 'm2ts'],
];

const FOOTAGE = new RegExp(`\\.(?:${FOOTAGE_ENDINGS.join('|')})$`, 'i');

/** Also of a path. */
export const isFootageName = (name: string): boolean => FOOTAGE.test(name);
