import type { StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import type { FilmMembers } from '../../common/projects/disk-store.ts';
import { createRuns } from '../shared/latest-run.ts';
import { createSaveTimer } from '../shared/save-timer.ts';
import { createFilmChanges, filmToJson } from './saved-film.ts';

export type FilmStore = StoreApi<FlowState>;

/** Writes a film where it lies. */
export interface FilmWriter {
  /** Takes what changed without holding up the page; false when it can only take the whole film. */
  change(members: FilmMembers, isWhole: boolean): Promise<boolean>;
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

/** The one place that writes a film: after every change, and never in the change's own task. */
export const createSaving = (film: FilmStore, writer: FilmWriter): Saving => {
  const changes = createFilmChanges();
  const writes = createRuns();
  let isWhole = true;
  /** Everything that was begun to be written has arrived. */
  let hasArrived = true;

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

  const write = async (): Promise<void> => {
    timer.noteWrite();
    const wasWhole = isWhole;
    const members = changes.take(film.getState());
    if (Object.keys(members).length === 0) return;
    const still = writes.begin();
    isWhole = false;
    hasArrived = false;
    try {
      const isTaken = await writer.change(members, wasWhole);
      if (!still()) return;
      if (isTaken) hasArrived = true;
      else if (wasWhole) flush();
      else {
        startOver();
        void write();
      }
    } catch {
      // The next change is written with all that came before it.
      startOver();
    }
  };

  const timer = createSaveTimer(write);
  const stop = film.subscribe(timer.change);

  return {
    begin: () => {
      if (timer.isWaiting()) void write();
    },
    flush,
    close: () => {
      stop();
      flush();
    },
  };
};
