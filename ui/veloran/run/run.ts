import type { StoreApi } from 'zustand/vanilla';

export interface RunProgress {
  /** Generate was asked for and is not settled yet. */
  requested: boolean;
  phase: 'upload' | 'analysis';
  stage: string;
  pct: number;
  uploadedBytes: number;
  totalBytes: number;
  fileIndex: number;
  filesTotal: number;
  /** The one error text of the run; the Tag page shows it too. */
  error: string;
}

/** One Generate: from the footage's upload to the service's review. */
export interface Run {
  state: StoreApi<RunProgress>;
  /** Empties the board and begins; nothing happens while a run is under way. */
  generate(): Promise<void>;
  cancel(click: { isTrusted: boolean }): Promise<void>;
  /** Shown where the run's own errors are; empty clears it. */
  setError(text: string): void;
  /** Watches the film's cloud job and ends the upload of a page that is left. */
  follow(): () => void;
}
