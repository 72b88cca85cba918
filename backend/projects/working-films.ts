import type { FilmMembers } from '../../common/projects/disk-store.ts';

/** The films that a page works on, by their keys: it tells what changes, and not all the rest again. */
export const createWorkingFilms = () => {
  const films = new Map<string, Map<string, string>>();

  const toJson = (film: Map<string, string>, without: string[] = []): string => {
    const members = [...film].filter(([name]) => !without.includes(name));
    return `{${members.map(([name, json]) => `${JSON.stringify(name)}:${json}`).join()}}`;
  };

  return {
    /** The JSON of the changed film; null when its other members are not known. */
    change: (key: string, members: FilmMembers, isWhole: boolean): string | null => {
      const film = isWhole ? new Map<string, string>() : films.get(key);
      if (!film) return null;
      films.set(key, film);
      for (const [name, json] of Object.entries(members))
        if (json === null) film.delete(name);
        else film.set(name, json);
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
