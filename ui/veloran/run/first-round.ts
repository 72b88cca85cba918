import type { StoreApi } from 'zustand/vanilla';

export interface FirstRoundState {
  status: 'idle' | 'rendering' | 'done' | 'error';
  phase: string;
  pct: number;
  stage: string;
  done: number;
  total: number;
  error: string;
  /** A higher one lets the board try again. */
  attempt: number;
}

/** The first version of the film, which the board renders by itself. */
export interface FirstRound {
  state: StoreApi<FirstRoundState>;
  reset(): void;
  progress(report: { pct?: number; stage?: string; phase?: string }): void;
  settled(outcome: { boardIdentity: string; ok: boolean; error?: string }): void;
  retry(): void;
}
