import type { StoreApi } from 'zustand/vanilla';

export type FpsGateOutcome = 'wait' | 'retry' | 'wait-song' | 'retry-song' | 'blocked' | 'allowed';

export type FpsGateState =
  'idle' | 'checking' | 'probing' | 'probe-error' | 'song-error' | 'blocked' | 'pending-song';

export interface FrameRates {
  /** Frames a second by path, 0 where they could not be read. */
  fpsByPath: Record<string, number>;
  /** Slow motion that the camera itself recorded. */
  inCameraSlowByPath: Record<string, boolean>;
  probe: 'idle' | 'probing' | 'ready' | 'error';
  gate: FpsGateState;
}

/** Whether the footage can be slowed down as far as the song wants it. */
export interface FrameRateGate {
  state: StoreApi<FrameRates>;
  check(options?: { probeAgain?: boolean }): Promise<FpsGateOutcome>;
  /** The user goes for another song. */
  waitForSong(): void;
  follow(): () => void;
}
