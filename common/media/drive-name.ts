/** Where systems show the drives that are connected and put away; the system's own is none of them. */
const PLACES = [
  /^\/Volumes\/([^/]+)\//,
  /^\/(?:run\/)?media\/[^/]+\/([^/]+)\//,
  /^\/mnt\/([^/]+)\//,
  /^([abd-z]:)[\\/]/i,
];

/** What its user calls the drive that a file lies on; null where nothing tells. */
export const driveName = (path: string): string | null =>
  PLACES.map((place) => place.exec(path)?.[1]).find(Boolean) ?? null;
