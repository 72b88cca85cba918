import type { FilmMembers, ListChange } from '../../common/projects/disk-store.ts';

/** A member's JSON, or that of each item of a list. */
type Member = string | string[];

const changedList = (list: Member | undefined, { length, items }: ListChange): string[] => {
  const changed = Array.isArray(list) ? list.slice(0, length) : [];
  for (const [place, json] of Object.entries(items)) changed[Number(place)] = json;
  return changed;
};

const toJson = (film: Map<string, Member>, without: string[] = []): string => {
  const members = [...film].flatMap(([name, json]) =>
    without.includes(name)
      ? []
      : `${JSON.stringify(name)}:${Array.isArray(json) ? `[${json.join()}]` : json}`,
  );
  return `{${members.join()}}`;
};

/** The films that a page works on, by their keys: it tells what changes, and not all the rest again. */
export const createWorkingFilms = () => {
  const films = new Map<string, Map<string, Member>>();
  return {
    /** The JSON of the changed film; null when its other members are not known. */
    change: (key: string, members: FilmMembers, isWhole: boolean): string | null => {
      const film = isWhole ? new Map<string, Member>() : films.get(key);
      if (!film) return null;
      films.set(key, film);
      for (const [name, change] of Object.entries(members))
        if (change === null) film.delete(name);
        else
          film.set(name, typeof change === 'string' ? change : changedList(film.get(name), change));
      return toJson(film);
    },
    read: (key: string, without: string[]): string | null => {
      const film = films.get(key);
      return film ? toJson(film, without) : null;
    },
    /** Something else lies under the key now. */
    forget: (key: string): void => {
      films.delete(key);
    },
  };
};
