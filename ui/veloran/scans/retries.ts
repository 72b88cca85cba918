import type { FilmStore } from '../../film/saving.ts';
import type { Footage } from '../footage/footage.ts';

/** Work on the footage may begin by itself: it can be read, and the user knows what it is. */
export const mayStartByItself = (footage: Footage): boolean => {
  const { reach, confirmed } = footage.state.getState();
  return reach === 'online' && confirmed;
};

interface Retries {
  film: FilmStore;
  footage: Footage;
  /** When the failed work is due again, in milliseconds since the epoch; null when it is not. */
  dueAt: () => number | null;
  retry: () => void;
}

/** Tries failed work again when it is due, once its footage can be read. */
export const followRetries = ({ film, footage, dueAt, retry }: Retries): (() => void) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let planned: number | null = null;
  const plan = (): void => {
    const due = mayStartByItself(footage) ? dueAt() : null;
    if (due === planned) return;
    planned = due;
    clearTimeout(timer);
    if (due !== null) timer = setTimeout(retry, Math.max(0, due - Date.now()));
  };
  plan();
  const stops = [film.subscribe(plan), footage.state.subscribe(plan)];
  return () => {
    for (const stop of stops) stop();
    clearTimeout(timer);
  };
};
