/** A path inside the single quotes of FFmpeg's list of files to join. */
const quoted = (path: string): string => path.replaceAll("'", "'\\''");

/** One file's line of such a list. */
export const concatEntry = (path: string): string => `file '${quoted(path)}'`;

export const timelineConcatPath = (path: string): string => quoted(path.replaceAll('\\', '/'));
