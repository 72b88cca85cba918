/** A path's last part, whichever system wrote it. */
export const baseName = (path: string): string => path.split(/[/\\]/).at(-1) || path;

/** A path without its last part. */
export const folderOf = (path: string): string => path.replace(/[/\\][^/\\]*$/, '');
