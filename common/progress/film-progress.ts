import { createWorkProgress, type WorkReport } from './work-progress.ts';

/** What the back-end tells of a film it builds, to the page that asked for it. */
export interface DraftProgress extends WorkReport {
  /** The request it belongs to. */
  progressId: string;
  scope: DraftScope;
}

export type DraftScope = 'highlights' | 'film' | 'preparation' | 'documentary';

export interface FilmProgressReport {
  phase: 'render';
  /** 0 to 100. */
  pct: number;
  stage: string;
}

interface FilmProgressOptions {
  documentary?: { clips?: unknown[] } | null;
  progressId: string;
  report?: (report: FilmProgressReport) => void;
}

/** The film's percentage on the page: it stands at 99 until the page says that all is done. */
export const createFilmProgress = ({ documentary, progressId, report }: FilmProgressOptions) => {
  let pct = 0;
  let open = true;
  const publish = documentary?.clips?.length ? 1 : 0;
  const update = createWorkProgress({ film: 1, publish, save: 0.0001 }, ({ fraction, stage }) => {
    if (!open) return;
    pct = Math.max(pct, Math.min(99, fraction * 100));
    report?.({ phase: 'render', pct, stage: stage || 'Building the film' });
  });

  return {
    accept: (event: DraftProgress): void => {
      if (event.progressId === progressId)
        update(event.scope, event.fraction, { stage: event.stage });
    },

    /** For a pass that the page runs itself. */
    update: (pass: string, fraction: number, stage: string): void =>
      update(pass, fraction, { stage }),

    finish: (): void => {
      if (!open) return;
      open = false;
      try {
        report?.({ phase: 'render', pct: 100, stage: 'Film ready' });
      } catch {
        // The film is ready all the same.
      }
    },

    close: (): void => {
      open = false;
    },
  };
};
