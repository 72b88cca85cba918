import type { FlowState } from '../../../common/films/flow.ts';
import { mapTexts } from '../../../common/map-texts.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { movedFolder } from '../../shared/moved-folder.ts';
import { parseStored } from '../../shared/stored-json.ts';
import { SEPARATOR } from './scan-records.ts';

/** A path, or a moment of a clip as Storage calls it: the path and the second where it starts. */
const CALLED = /^(.*?)(@\d+\.\d{3})?$/s;

/** Answers the same with files called by the paths where they lie now. */
export type FollowFiles = <Value>(value: Value) => Value;

/**
 * For all of a film that calls files by their paths: its rounds, its scan, its speeches, the sections
 * they had when it was made.
 */
export const followFiles = (moved: ReadonlyMap<string, string>): FollowFiles => {
  const renamed = (name: string): string => {
    const [, path = name, moment = ''] = CALLED.exec(name) ?? [];
    return moved.get(name) ?? `${moved.get(path) ?? path}${moment}`;
  };
  const follow = (text: string): string => {
    // Speeches are called by a list of their file and their place in it.
    const parts: unknown = /^[[{]/.test(text) ? parseStored(text) : null;
    if (parts) {
      const now = mapTexts(parts, follow);
      return now === parts ? text : JSON.stringify(now);
    }
    const names = text.split(SEPARATOR);
    if (names.length === 1) return renamed(text);
    const now = names.map(renamed);
    // The same files, whatever their order, have one signature.
    return (isSameList(names, names.toSorted()) ? now.sort() : now).join(SEPARATOR);
  };
  return (value) => mapTexts(value, follow);
};

/**
 * All that a film may call by its path, but for its footage: its rounds still have the clips that were
 * taken out of that.
 */
export const filesBesideFootage = (film: FlowState): string[] => {
  const paths = new Set<string>();
  mapTexts(film, (text) => {
    for (const name of text.split(SEPARATOR)) paths.add(CALLED.exec(name)?.[1] ?? name);
    return text;
  });
  // Where relinking left out one of its clips, another card has a clip of that name.
  for (const { path } of film.files) paths.delete(path);
  // Clips that were found in two goes would look for each other's old places for ever.
  for (const { earlierPaths = [] } of [...film.files, ...(film.made?.files ?? [])])
    for (const path of earlierPaths) paths.delete(path);
  return [...paths];
};

/** Where other files would be now that lay beside those which were found elsewhere. */
export const placesBeside = (
  moved: ReadonlyMap<string, string>,
  paths: string[],
): [from: string, to: string][] => {
  const folders = new Map([...moved].map(([from, to]) => movedFolder(from, to)));
  return paths.flatMap((path) =>
    [...folders].flatMap(([from, to]): [string, string][] =>
      from && path.startsWith(from) && !moved.has(path)
        ? [[path, to + path.slice(from.length)]]
        : [],
    ),
  );
};
