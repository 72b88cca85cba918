import type { FilmMembers, ListChange, RecordChange } from '../../common/projects/disk-store.ts';

/** The JSON of a member as a whole, the items of a list, or the members of a record. */
type Member = string | Member[] | Members;
type Members = Map<string, Member>;

const changedValue = (value: Member | undefined, change: string | RecordChange): Member =>
  typeof change === 'string'
    ? change
    : changeMembers(value instanceof Map ? value : new Map(), change.members);

const changedList = (list: Member | undefined, { length, items }: ListChange): Member[] => {
  const changed = Array.isArray(list) ? list.slice(0, length) : [];
  for (const [name, change] of Object.entries(items)) {
    const place = Number(name);
    changed[place] = changedValue(changed[place], change);
  }
  return changed;
};

const changeMembers = (members: Members, changes: FilmMembers): Members => {
  for (const [name, change] of Object.entries(changes)) {
    const member = members.get(name);
    if (change === null) members.delete(name);
    else if (typeof change === 'object' && 'items' in change)
      members.set(name, changedList(member, change));
    else members.set(name, changedValue(member, change));
  }
  return members;
};

const memberToJson = (member: Member): string => {
  if (typeof member === 'string') return member;
  return Array.isArray(member) ? `[${member.map(memberToJson).join()}]` : toJson(member);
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
    /** False when the film's other members are not known. */
    change: (key: string, members: FilmMembers, isWhole: boolean): boolean => {
      const film = isWhole ? new Map<string, Member>() : films.get(key);
      if (!film) return false;
      films.set(key, changeMembers(film, members));
      return true;
    },
    /** Its JSON; null when it is not known. */
    read: (key: string, without: string[] = []): string | null => {
      const film = films.get(key);
      return film ? toJson(film, without) : null;
    },
    /** Something else lies under the key now. */
    forget: (key: string): void => {
      films.delete(key);
    },
  };
};
