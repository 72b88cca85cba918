import type { StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmWriter } from './saved-film.ts';

export type FilmStore = StoreApi<FlowState>;

/** Where a film is kept. */
export interface FilmPlace {
  /** Does not hold up the page. */
  write(json: string): Promise<void>;
  /** Has written when it returns: for a page that is being left. */
  writeNow(json: string): void;
}

export interface Saving {
  /** Begins at once to write what is not written yet; the page goes on meanwhile. */
  begin(): void;
  /** Has written everything when it returns. */
  flush(): void;
  /** Writes the rest and stops. */
  close(): void;
}

/** A burst of changes is written this long after its last one. */
const PAUSE_MS = 300;
/** A burst that does not end is written this often. */
const LONGEST_WAIT_MS = 2000;

/** The one place that writes a film: after every change, and never in the change's own task. */
export const createSaving = (film: FilmStore, toJson: FilmWriter, place: FilmPlace): Saving => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let changedAt: number | null = null;
  let writtenAt = Number.NEGATIVE_INFINITY;

  const take = (): string => {
    clearTimeout(timer);
    changedAt = null;
    writtenAt = Date.now();
    return toJson(film.getState());
  };

  const write = () => void place.write(take()).catch(() => {});

  const stop = film.subscribe(() => {
    const now = Date.now();
    changedAt ??= now;
    const isAlone = now - writtenAt >= PAUSE_MS && changedAt === now;
    const wait = isAlone ? 0 : Math.min(PAUSE_MS, changedAt + LONGEST_WAIT_MS - now);
    clearTimeout(timer);
    timer = setTimeout(write, Math.max(0, wait));
  });

  const flush = () => {
    if (changedAt === null) return;
    const json = take();
    try {
      place.writeNow(json);
    } catch {
      // The storage told the user; the film on screen stays as it is.
    }
  };

  return {
    begin: () => {
      if (changedAt !== null) write();
    },
    flush,
    close: () => {
      stop();
      flush();
    },
  };
};
