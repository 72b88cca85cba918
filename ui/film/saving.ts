import type { StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import type { FilmChange } from '../../common/projects/disk-store.ts';
import { createRuns, type StillCurrent } from '../shared/latest-run.ts';
import { pause } from '../shared/pause.ts';
import { createSaveTimer } from '../shared/save-timer.ts';
import { createFilmChanges, filmToJson } from './saved-film.ts';

export type FilmStore = StoreApi<FlowState>;

/** Writes a film where it lies. */
export interface FilmWriter {
  /** Takes what changed without holding up the page; false when it can only take the whole film. */
  change(part: FilmChange): Promise<boolean>;
  /** Has written when it returns: for a page that is being left. */
  writeNow(json: string): void;
}

export interface Saving {
  /**
   * Begins at once to write what is not written yet; settles when it is, and whoever asks for the film
   * under its key gets this one. The page goes on meanwhile.
   */
  begin(): Promise<void>;
  /** Has written everything when it returns. */
  flush(): void;
  /** Writes the rest and stops. */
  close(): void;
}

/**
 * Keeps the film that is worked on where the next start finds it: written after every change, and never
 * in the change's own task. Its owner's project of it is written apart from that.
 */
export const createSaving = (film: FilmStore, writer: FilmWriter): Saving => {
  const changes = createFilmChanges();
  const runs = createRuns();
  let isWhole = true;
  /** All that was told has arrived. */
  let hasArrived = true;
  /** There is something to tell once the changes on their way have arrived. */
  let isDue = false;
  let writing: Promise<void> | null = null;

  const startOver = (): void => {
    changes.startOver();
    isWhole = true;
  };

  const flush = (): void => {
    if (!timer.isWaiting() && hasArrived) return;
    timer.noteWrite();
    runs.drop();
    startOver();
    hasArrived = true;
    isDue = false;
    writing = null;
    try {
      writer.writeNow(filmToJson(film.getState()));
    } catch {
      // The storage told the user; the film on screen stays as it is.
    }
  };

  const tell = async (still: StillCurrent): Promise<void> => {
    for (const part of changes.take(film.getState())) {
      hasArrived = false;
      const wasWhole = isWhole;
      const hasMembers = Object.keys(part.members).length > 0;
      if (hasMembers) isWhole = false;
      else await pause(0);
      const isTaken = !hasMembers || (await writer.change({ ...part, isWhole: wasWhole }));
      if (!still()) return;
      if (isTaken) continue;
      if (wasWhole) return flush();
      startOver();
      isDue = true;
      return;
    }
    hasArrived = true;
  };

  /** One film after the other: parts of two would make one that never was. */
  const tellAll = async (): Promise<void> => {
    const still = runs.begin();
    while (still() && isDue) {
      isDue = false;
      timer.noteWrite();
      try {
        await tell(still);
      } catch {
        if (!still()) return;
        startOver();
        // There may be room again before the next change.
        if (!isDue) timer.retry();
      }
    }
    if (still()) writing = null;
  };

  const write = (): void => {
    isDue = true;
    writing ??= tellAll();
  };

  const timer = createSaveTimer(write);
  const stop = film.subscribe(timer.change);

  return {
    begin: async () => {
      // The store still knows the film that was open before this one.
      if (timer.isWaiting() || isWhole) write();
      while (writing) await writing;
    },
    flush,
    close: () => {
      stop();
      flush();
    },
  };
};
