import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { SourceStamp } from '../../common/films/sound-map.ts';
import { fingerprintAt } from './sound-sources.ts';

/** A source that was heard at one place and lies at another, as the same file. */
export interface MovedSource {
  was: SourceStamp;
  is: SourceStamp;
}

/** Null unless all of them were heard, by the fingerprints of a scan. */
export const findMoved = async (
  heard: ReadonlyMap<string, string>,
  requested: SourceStamp[],
): Promise<MovedSource[] | null> => {
  const names = new Set([...heard.keys()].map((path) => basename(path)));
  if (!requested.every(({ path }) => names.has(basename(path)))) return null;
  const moved: MovedSource[] = [];
  for (const is of requested) {
    const state = await stat(is.path).catch(() => null);
    const was = [...heard].find(
      ([path, fingerprint]) =>
        state && basename(path) === basename(is.path) && fingerprintAt(path, state) === fingerprint,
    );
    if (!was) return null;
    moved.push({ is, was: { path: was[0], fingerprint: was[1] } });
  }
  return moved;
};
