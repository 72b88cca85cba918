const SLASHES = /[\\/]/;

/** The folder that was moved or renamed, and what it is now: the parts in which the paths differ. */
export const movedFolder = (from: string, to: string): [string, string] => {
  const [before, now] = [from.split(SLASHES), to.split(SLASHES)];
  let same = 0;
  while (same < Math.min(before.length, now.length) && before.at(-1 - same) === now.at(-1 - same))
    same += 1;
  const without = (path: string, parts: string[]) =>
    path.slice(0, path.length - parts.slice(parts.length - same).join('/').length);
  return [without(from, before), without(to, now)];
};
