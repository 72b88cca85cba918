/** A path's last part, whichever system wrote it. */
export const baseName = (path: string): string => path.split(/[/\\]/).at(-1) || path;
