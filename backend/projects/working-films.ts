import type { StoredFlow } from '../../common/films/flow.ts';
import type {
  FilmChange,
  FilmMembers,
  ListChange,
  RecordChange,
} from '../../common/projects/disk-store.ts';
import { KnownJson, LongText } from '../files/encode-json.ts';

/** The JSON of a member as a whole, the items of a list, or the members of a record. */
type Member = string | Member[] | Members;
type Members = Map<string, Member>;

/** A film is stored as it was told: what is no JSON must not come into it. */
const checked = (json: string): string => {
  JSON.parse(json);
  return json;
};

const changedValue = (value: Member | undefined, change: string | RecordChange): Member =>
  typeof change === 'string'
    ? checked(change)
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

/** Its JSON in pieces: one text of megabytes takes several times as long to make. */
const textsOf = (member: Member, texts: string[] = []): string[] => {
  if (typeof member === 'string') texts.push(member);
  else if (Array.isArray(member)) {
    let before = '[';
    for (const item of member) {
      texts.push(before);
      textsOf(item, texts);
      before = ',';
    }
    texts.push(before === '[' ? '[]' : ']');
  } else {
    let before = '{';
    // In the order that a record has: JSON that is parsed and made again must stay the same.
    for (const [name, value] of Object.entries(Object.fromEntries(member))) {
      texts.push(`${before}${JSON.stringify(name)}:`);
      textsOf(value, texts);
      before = ',';
    }
    texts.push(before === '{' ? '{}' : '}');
  }
  return texts;
};

const toJson = (member: Member): string => textsOf(member).join('');

const LISTED = ['cloudJobId', 'projectId', 'review', 'songs', 'files', 'drafts'] as const;

/** What a project is listed by, and its next save goes by: the first and the last clip and round alone. */
export type FilmOutline = Pick<StoredFlow, (typeof LISTED)[number]>;

const SHORTENED: string[] = ['files', 'drafts'] satisfies (keyof FilmOutline)[];

const outlineOf = (film: Members): FilmOutline =>
  Object.fromEntries(
    LISTED.flatMap((name) => {
      const member = film.get(name);
      if (member === undefined) return [];
      const isLong = SHORTENED.includes(name) && Array.isArray(member) && member.length > 2;
      const ends = isLong ? [...member.slice(0, 1), ...member.slice(-1)] : member;
      return [[name, JSON.parse(toJson(ends))]];
    }),
  );

/** A film as it is saved without reading all of it. */
export interface FilmToSave {
  outline: FilmOutline;
  members: Record<string, KnownJson>;
}

/** The films that a page works on, by their keys: it tells what changes, and not all the rest again. */
export const createWorkingFilms = () => {
  const films = new Map<string, Members>();
  /** Of which there is more to come: until then a film is what it was before. */
  const begun = new Map<string, FilmMembers[]>();
  const forget = (key: string): void => {
    films.delete(key);
    begun.delete(key);
  };
  const find = (key: string, without: string[]): Members | null => {
    const film = films.get(key);
    return film ? new Map([...film].filter(([name]) => !without.includes(name))) : null;
  };
  return {
    /** False when the film's other members are not known. */
    change: (key: string, { members, isWhole, hasMore }: FilmChange): boolean => {
      // What lies there until all of it has come may be another film.
      if (isWhole) forget(key);
      const earlier = begun.get(key) ?? [];
      const film = films.get(key);
      if (!film && !isWhole && earlier.length === 0) return false;
      const changes = [...earlier, members];
      if (hasMore) {
        begun.set(key, changes);
        return true;
      }
      // A change that fails half-way leaves a film that nobody knows.
      forget(key);
      films.set(key, changes.reduce(changeMembers, film ?? new Map<string, Member>()));
      return true;
    },
    /** Its JSON; null when it is not known. */
    read: (key: string, without: string[] = []): LongText | null => {
      const film = find(key, without);
      return film && new LongText(textsOf(film));
    },
    /** The same for a project. */
    toSave: (key: string, without: string[]): FilmToSave | null => {
      const film = find(key, without);
      if (!film) return null;
      const members = [...film].map(([name, member]) => [name, new KnownJson(textsOf(member))]);
      return { outline: outlineOf(film), members: Object.fromEntries(members) };
    },
    /** Something else lies under the key now. */
    forget,
  };
};
