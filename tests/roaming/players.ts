import type { Player } from './engine.ts';
import { highlights } from './highlights.ts';

/** By the names that `npm run roam` takes. */
export const players = [highlights] as unknown as Player[];
