import type { FilmMembers, ListChange } from '../../common/projects/disk-store.ts';

/** The JSON of a member as a whole, of each item of a list, or the members of a record. */
type Member = string | string[] | Members;
type Members = Map<string, Member>;

const changedList = (list: Member | undefined, { length, items }: ListChange): string[] => {
  const changed = Array.isArray(list) ? list.slice(0, length) : [];
  for (const [place, json] of Object.entries(items)) changed[Number(place)] = json;
  return changed;
};

const changeMembers = (members: Members, changes: FilmMembers): Members => {
  for (const [name, change] of Object.entries(changes)) {
    const member = members.get(name);
    if (change === null) members.delete(name);
    else if (typeof change === 'string') members.set(name, change);
    else if ('items' in change) members.set(name, changedList(member, change));
    else
      members.set(name, changeMembers(member instanceof Map ? member : new Map(), change.members));
  }
  return members;
};

const memberToJson = (member: Member): string => {
  if (typeof member === 'string') return member;
  return Array.isArray(member) ? `[${member.join()}]` : toJson(member);
};

const toJson = (film: Members, without: string[] = []): string => {
  const members = [...film].flatMap(([name, member]) =>
    without.includes(name) ? [] : `${JSON.stringify(name)}:${memberToJson(member)}`,
  );
  return `{${members.join()}}`;
};

/** The films that a page works on, by their keys: it tells what changes, and not all the rest again. */
export const createWorkingFilms = () => {
  const films = new Map<string, Members>();
  return {
    /** The JSON of the changed film; null when its other members are not known. */
    change: (key: string, members: FilmMembers, isWhole: boolean): string | null => {
      const film = isWhole ? new Map<string, Member>() : films.get(key);
      if (!film) return null;
      films.set(key, film);
      return toJson(changeMembers(film, members));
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
