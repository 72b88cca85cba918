import type { FlowState } from '../../../common/films/flow.ts';

/** Writes a film as JSON; members that are the same objects as before are not written out again. */
export type FilmWriter = (film: Partial<FlowState> & Pick<FlowState, 'audioScan'>) => string;

export const createFilmWriter = (): FilmWriter => {
  const written = new Map<string, { value: unknown; json: string | undefined }>();

  const memberJson = (name: string, value: unknown): string | undefined => {
    const last = written.get(name);
    if (last?.value === value) return last?.json;
    const json = JSON.stringify(value);
    written.set(name, { value, json });
    return json;
  };

  return ({ audioScan, ...film }) => {
    const members = Object.entries(film).map(([name, value]) => [name, memberJson(name, value)]);
    // The back-end keeps the map itself; the film only says where.
    const { map, ...scan } = audioScan;
    const stored = { ...scan, map: null, mapPath: map?._mapPath ?? scan.mapPath ?? '' };
    members.push(['audioScan', JSON.stringify(stored)]);
    const texts = members.flatMap(([name, json]) =>
      json === undefined ? [] : `${JSON.stringify(name)}:${json}`,
    );
    return `{${texts.join()}}`;
  };
};
