import type { Player } from './engine.ts';
import { fullMovie } from './full-movie/player.ts';
import { highlights } from './highlights/player.ts';
import { mediaPool } from './media-pool.ts';
import { projects } from './projects/player.ts';

/** By the names that `npm run roam` takes. */
export const players = [highlights, fullMovie, mediaPool, projects] as unknown as Player[];
