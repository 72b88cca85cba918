import { randomUUID } from 'node:crypto';
import { link, mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Feature } from '../channels.ts';

/** Within the user's data. */
export const HELD_FILMS = 'held-films';

/**
 * A whole film takes hours, and the ceremony's lies in its user's downloads: under a second name it stays
 * for the whole one, also when it is delivered meanwhile.
 */
export const heldFilmChannels: Feature = ({ folders }) => {
  const held = new Set<string>();
  return {
    'full-movie-hold-film': async (_event, film) => {
      const name = join(folders.userData, HELD_FILMS, randomUUID(), basename(film));
      try {
        await mkdir(dirname(name), { recursive: true });
        await link(film, name);
        held.add(name);
        return name;
      } catch {
        // Another drive's film has no name on this one.
        await rm(dirname(name), { recursive: true, force: true });
        return film;
      }
    },
    'full-movie-release-films': async (_event, films) => {
      for (const film of films)
        if (held.delete(film)) await rm(dirname(film), { recursive: true, force: true });
    },
  };
};
