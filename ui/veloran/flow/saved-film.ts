import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmMembers, ListChange } from '../../../common/projects/disk-store.ts';

/** The back-end keeps the map itself; the film only says where. */
const storedScan = ({ map, ...scan }: FlowState['audioScan']): object => ({
  ...scan,
  map: null,
  mapPath: map?._mapPath ?? scan.mapPath ?? '',
});

export const filmToJson = (film: FlowState): string =>
  JSON.stringify({ ...film, audioScan: storedScan(film.audioScan) });

const listChange = (before: unknown, now: unknown[]): ListChange => {
  const known: unknown[] = Array.isArray(before) ? before : [];
  const items: Record<number, string> = {};
  now.forEach((item, place) => {
    if (place >= known.length || item !== known[place])
      items[place] = JSON.stringify(item) ?? 'null';
  });
  return { length: now.length, items };
};

/** Tells what changed of a film: members, and items of lists, that are the same objects did not. */
export const createFilmChanges = () => {
  let taken: Record<string, unknown> = {};
  return {
    take: (film: FlowState): FilmMembers => {
      const now: Record<string, unknown> = { ...film };
      const changes: FilmMembers = {};
      for (const name of new Set([...Object.keys(taken), ...Object.keys(now)])) {
        const value = now[name];
        if (taken[name] === value) continue;
        if (name === 'audioScan') changes[name] = JSON.stringify(storedScan(film.audioScan));
        else if (Array.isArray(value)) changes[name] = listChange(taken[name], value);
        else changes[name] = JSON.stringify(value) ?? null;
      }
      taken = now;
      return changes;
    },
    /** The next changes are the whole film. */
    startOver: (): void => {
      taken = {};
    },
  };
};
