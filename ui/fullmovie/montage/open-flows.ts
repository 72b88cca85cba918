import type { Flow } from '../../veloran/flow/flow.ts';

/** Chapters' films that are at work. One whose footage goes up stays so while another movie is open. */

interface OpenFlow {
  movieId: string;
  flow: Flow;
  close: () => void;
}

const away = new Map<string, OpenFlow>();

const keyOf = (movieId: string, chapterId: string): string => JSON.stringify([movieId, chapterId]);

/** The flow of a chapter that was left while its footage went up. */
export const flowAway = (movieId: string, chapterId: string): Flow | undefined =>
  away.get(keyOf(movieId, chapterId))?.flow;

/** Begins the flow, or goes on with it; the returned function ends it once nothing goes up any more. */
export const openFlow = (movieId: string, chapterId: string, flow: Flow): (() => void) => {
  const key = keyOf(movieId, chapterId);
  const known = away.get(key);
  away.delete(key);
  const open = known?.flow === flow ? known : { movieId, flow, close: flow.open() };
  return () => {
    if (!flow.run.isSending()) return open.close();
    away.set(key, open);
    const stop = flow.run.state.subscribe(() => {
      const isAway = away.get(key) === open;
      if (isAway && flow.run.isSending()) return;
      stop();
      if (!isAway) return;
      away.delete(key);
      open.close();
    });
  };
};

/** For an account that signs out, or a full movie that is removed. */
export const giveUpFlows = (movieId?: string): void => {
  for (const [key, open] of [...away]) {
    if (movieId !== undefined && open.movieId !== movieId) continue;
    away.delete(key);
    open.flow.run.leave();
    open.close();
  }
};
