import type { StoreApi } from 'zustand/vanilla';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { AudioScanState } from '../../../common/films/sound-map.ts';

export interface ScanStart {
  /** The user asked for it again. */
  retry?: boolean;
  /** Nobody asked: it goes on by itself after a failure or a new start. */
  automatic?: boolean;
  /** The scan begins because the user left the footage. */
  navigation?: boolean;
  /** Only what was finished before is looked for. */
  restoreOnly?: boolean;
}

/** Finds doubles and usable moments; its session is the film's `dupScan`. */
export interface FootageScan {
  /** How much of a scan that is under way is done, from 0 to 1. */
  progress: StoreApi<{ share: number }>;
  ensureDupScan(start?: ScanStart): Promise<DupScanSession>;
  /** Milliseconds until the session is given up. */
  timeLeft(): number;
  /** Gives a session up that waited too long. */
  timeOut(session: DupScanSession): void;
  follow(): () => void;
}

/** Writes down what is said in the footage; its state is the film's `audioScan`. */
export interface SoundScan {
  /** Null while nothing asks for the sound. */
  ensureSoundScan(start?: ScanStart): Promise<AudioScanState | null>;
  isInUse(): boolean;
  /** A failed scan is tried again by itself. */
  willRetry(): boolean;
  follow(): () => void;
}
