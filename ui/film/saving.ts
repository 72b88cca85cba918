import type { StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import { createRuns } from '../shared/latest-run.ts';
import { pause } from '../shared/pause.ts';
import { createSaveTimer } from '../shared/save-timer.ts';
import { createFilmChanges, type FilmPart, filmToJson } from './saved-film.ts';

export type FilmStore = StoreApi<FlowState>;

/** Writes a film where it lies. */
export interface FilmWriter {
  /** Takes what changed without holding up the page; false when it can only take the whole film. */
  change(part: FilmPart & { isWhole: boolean }): Promise<boolean>;
  /** Has written when it returns: for a page that is being left. */
  writeNow(json: string): void;
}

export interface Saving {
  /** Begins at once to write what is not written yet; settles when it is. The page goes on meanwhile. */
  begin(): Promise<void>;
  /** Has written everything when it returns. */
  flush(): void;
  /** Writes the rest and stops. */
  close(): void;
}

/** The one place that writes a film: after every change, and never in the change's own task. */
export const createSaving = (film: FilmStore, writer: FilmWriter): Saving => {
  const changes = createFilmChanges();
  const writes = createRuns();
  let isWhole = true;
  /** Everything that was begun to be written has arrived. */
  let hasArrived = true;
  let writing: Promise<void> = Promise.resolve();

  const startOver = (): void => {
    changes.startOver();
    isWhole = true;
  };

  const flush = (): void => {
    if (!timer.isWaiting() && hasArrived) return;
    timer.noteWrite();
    writes.drop();
    startOver();
    hasArrived = true;
    try {
      writer.writeNow(filmToJson(film.getState()));
    } catch {
      // The storage told the user; the film on screen stays as it is.
    }
  };

  /** What a newer write finds untold, it tells. */
  const tell = async (): Promise<void> => {
    const still = writes.begin();
    for (const { members, hasMore } of changes.take(film.getState())) {
      hasArrived = false;
      if (Object.keys(members).length > 0) {
        const wasWhole = isWhole;
        isWhole = false;
        const isTaken = await writer.change({ members, isWhole: wasWhole, hasMore });
        if (!still()) return;
        if (!isTaken && wasWhole) return flush();
        if (!isTaken) {
          startOver();
          return write();
        }
      }
      if (!hasMore) hasArrived = true;
      else await pause(0);
      if (!still()) return;
    }
  };

  const write = (): Promise<void> => {
    timer.noteWrite();
    // After a failure the next change is written with all that came before it.
    writing = tell().catch(startOver);
    return writing;
  };

  const timer = createSaveTimer(write);
  const stop = film.subscribe(timer.change);

  return {
    begin: async () => {
      if (timer.isWaiting()) void write();
      for (let last: unknown; last !== writing; ) {
        last = writing;
        await writing;
      }
    },
    flush,
    close: () => {
      stop();
      flush();
    },
  };
};
