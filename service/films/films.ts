/*
 * Joins the kinds of film into what the service needs: one maker for all jobs, and one list of
 * routes with one `close`. A job finds its maker by the `mode` in its settings. Kinds without
 * `jobs` or `open` are passed over.
 */
import type { MakeJob } from '../jobs/jobs.ts';
import { refuse } from '../requests/refusal.ts';
import type { Files } from '../storage/files.ts';
import { ceremony } from './ceremony/ceremony.ts';
import { documentary } from './documentary/documentary.ts';
import type { FilmKind, House, Opened } from './film-kind.ts';
import { highlights } from './highlights/highlights.ts';
import { mediaPool } from './mediapool/mediapool.ts';
import { reels } from './reels/reels.ts';

/** Every kind of film this service makes; a new one is a folder beside this file and a name here. */
const FILM_KINDS: FilmKind[] = [highlights, documentary, mediaPool, reels, ceremony];

export const createFilmMaker = (files: Files): MakeJob => {
  // Two kinds with the same mode would collide: the later one in FILM_KINDS wins.
  const makers = new Map<unknown, MakeJob>(
    FILM_KINDS.flatMap(({ jobs }) => (jobs ? [[jobs.mode, jobs.make(files)]] : [])),
  );
  return (job, report, signal) => {
    // A mode of null counts as none, and so finds the maker registered under undefined.
    const make = makers.get(job.settings.mode ?? undefined);
    if (!make)
      return refuse(422, 'The service on this machine does not make this kind of film yet.');
    return make(job, report, signal);
  };
};

export const openFilms = async (house: House): Promise<Required<Opened>> => {
  // Kinds open side by side, yet their routes keep the order of FILM_KINDS.
  const opened = await Promise.all(FILM_KINDS.map(({ open }) => open?.(house)));
  return {
    routes: opened.flatMap((kind) => kind?.routes ?? []),
    close: async () => {
      await Promise.all(opened.map((kind) => kind?.close?.()));
    },
  };
};
