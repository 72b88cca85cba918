import type { FlowState } from '../../common/films/flow.ts';
import type { FilmMembers, ListChange, RecordChange } from '../../common/projects/disk-store.ts';

/** The back-end keeps the map itself; the film only says where. */
const storedScan = ({ map, ...scan }: FlowState['audioScan']): object => ({
  ...scan,
  map: null,
  mapPath: map?._mapPath ?? scan.mapPath ?? '',
});

export const filmToJson = (film: FlowState): string =>
  JSON.stringify({ ...film, audioScan: storedScan(film.audioScan) });

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Records down to so many levels, lists among them, are told by what changed of them. */
const valueChange = (before: unknown, now: unknown, levels: number): string | RecordChange => {
  if (levels <= 0 || !isRecord(now)) return JSON.stringify(now) ?? 'null';
  const known = isRecord(before) ? before : {};
  return { members: changedMembers(known, now, () => levels - 1) };
};

const listChange = (before: unknown, now: unknown[], levels: number): ListChange => {
  const known: unknown[] = Array.isArray(before) ? before : [];
  const items: ListChange['items'] = {};
  now.forEach((item, place) => {
    if (place >= known.length || item !== known[place])
      items[place] = valueChange(known[place], item, levels - 1);
  });
  return { length: now.length, items };
};

/** Null: there is none any more. */
const memberChange = (before: unknown, now: unknown, levels: number): FilmMembers[string] => {
  if (now === undefined) return null;
  return Array.isArray(now) ? listChange(before, now, levels) : valueChange(before, now, levels);
};

/** What changed of a record; members down to so many levels are told by theirs. */
export const changedMembers = (
  before: Record<string, unknown>,
  now: Record<string, unknown>,
  levelsOf: (name: string) => number,
): FilmMembers => {
  const changes: FilmMembers = {};
  for (const name of new Set([...Object.keys(before), ...Object.keys(now)]))
    if (before[name] !== now[name])
      changes[name] = memberChange(before[name], now[name], levelsOf(name));
  return changes;
};

/** Every edit makes them anew, with thousands of clips in them that stay the same. */
const levelsOf = (name: string): number => (name === 'boardEdits' ? 3 : 0);

/** Tells what changed of a film: members, and items of lists, that are the same objects did not. */
export const createFilmChanges = () => {
  let taken: Partial<FlowState> = {};
  return {
    take: (film: FlowState): FilmMembers => {
      const { audioScan: before, ...known } = taken;
      const { audioScan, ...now } = film;
      taken = film;
      const changes = changedMembers(known, now, levelsOf);
      if (audioScan !== before) changes.audioScan = JSON.stringify(storedScan(audioScan));
      return changes;
    },
    /** The next changes are the whole film. */
    startOver: (): void => {
      taken = {};
    },
  };
};
