import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmMembers } from '../../../common/projects/disk-store.ts';

/** Writes a film as JSON; members that are the same objects as before are not written out again. */
export interface FilmWriter {
  toJson(film: FlowState): string;
  /** What is other than when it was taken last. */
  takeChanges(film: FlowState): FilmMembers;
  /** The next changes are the whole film. */
  startOver(): void;
}

export const createFilmWriter = (): FilmWriter => {
  const written = new Map<string, { value: unknown; json: string | undefined }>();
  const taken = new Map<string, string>();

  const memberJson = (name: string, value: unknown): string | undefined => {
    const last = written.get(name);
    if (last?.value === value) return last?.json;
    const json = JSON.stringify(value);
    written.set(name, { value, json });
    return json;
  };

  const membersOf = ({ audioScan, ...film }: FlowState): [string, string][] => {
    // The back-end keeps the map itself; the film only says where.
    const { map, ...scan } = audioScan;
    const stored = { ...scan, map: null, mapPath: map?._mapPath ?? scan.mapPath ?? '' };
    const members = Object.entries(film).flatMap(([name, value]): [string, string][] => {
      const json = memberJson(name, value);
      return json === undefined ? [] : [[name, json]];
    });
    return [...members, ['audioScan', JSON.stringify(stored)]];
  };

  return {
    toJson: (film) =>
      `{${membersOf(film)
        .map(([name, json]) => `${JSON.stringify(name)}:${json}`)
        .join()}}`,

    takeChanges: (film) => {
      const changes: FilmMembers = Object.fromEntries(
        [...taken.keys()].map((name) => [name, null]),
      );
      for (const [name, json] of membersOf(film)) {
        if (taken.get(name) === json) delete changes[name];
        else changes[name] = json;
        taken.set(name, json);
      }
      for (const [name, json] of Object.entries(changes)) if (json === null) taken.delete(name);
      return changes;
    },

    startOver: () => taken.clear(),
  };
};
