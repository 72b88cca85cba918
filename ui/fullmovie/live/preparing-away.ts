import type { LiveHost } from './host.ts';
import { createPreparing, type Preparing } from './preparing.ts';

/** Live chapters that are prepared while another movie is open. */

const away = new Map<string, { movieId: string; preparing: Preparing }>();

const keyOf = ({ movie, id }: LiveHost): string => JSON.stringify([movie.projectId, id]);

/** Goes on with what was left at work, or tells how it ended. */
export const openPreparing = (host: LiveHost): Preparing =>
  away.get(keyOf(host))?.preparing ?? createPreparing(host);

/** The returned function leaves it: what the movie still wants goes on. */
export const followPreparing = (host: LiveHost, preparing: Preparing): (() => void) => {
  const key = keyOf(host);
  away.delete(key);
  return () => {
    if (!preparing.state.getState().isPreparing) return;
    if (host.isWanted()) away.set(key, { movieId: host.movie.projectId, preparing });
    else preparing.cancel();
  };
};

/** For an account that signs out, or a full movie that is removed. */
export const giveUpPreparing = (movieId?: string): void => {
  for (const [key, { movieId: own, preparing }] of [...away]) {
    if (movieId !== undefined && own !== movieId) continue;
    away.delete(key);
    preparing.cancel();
  }
};
