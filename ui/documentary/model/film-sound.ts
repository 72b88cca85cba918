import type { ScriptStatus } from '../script/model/status.ts';
import type { SoundProgress } from './sound-gate.ts';

/** What the film's speech is waiting for, and whether the film is made without it. */

interface FilmSound extends SoundProgress {
  /** The service offers documentaries; null until that is known. */
  available: boolean | null;
  /** A failed scan is tried again by itself. */
  willRetry: boolean;
  hasSpeech: boolean;
  script: ScriptStatus;
}

/** Why a film is made without the speech that its user asked for. */
export type WithoutSpeech = 'service' | 'sound' | 'silence' | 'recorders' | 'proposals' | 'script';

export interface SoundOutlook {
  /** Speech is asked for, and there can be some. */
  on: boolean;
  /** Nothing can be said of the film's speech yet. */
  waiting: boolean;
  /** All is heard, and nothing is under way: the Tag step has excerpts proposed. */
  unproposed: boolean;
  /** Null while the film is to have its speech. */
  without: WithoutSpeech | null;
}

export const NO_SPEECH_WANTED: SoundOutlook = {
  on: false,
  waiting: false,
  unproposed: false,
  without: null,
};

const isScanned = ({ scan, signature }: SoundProgress): boolean =>
  scan.signature === signature && scan.status === 'done';

const reasonWithout = (sound: FilmSound): WithoutSpeech | null => {
  const { available, scan, signature, willRetry, hasSpeech, recorderStatus, script } = sound;
  if (available === false) return 'service';
  if (scan.signature === signature && scan.status === 'failed' && !willRetry) return 'sound';
  if (recorderStatus === 'failed') return 'recorders';
  if (!isScanned(sound) || recorderStatus === 'preparing' || recorderStatus === 'away') return null;
  if (scan.map && !hasSpeech) return 'silence';
  if (script === 'failed') return 'proposals';
  return script === 'empty' ? 'script' : null;
};

/** Of a film whose user has chosen a sound type. */
export const soundOutlook = (sound: FilmSound): SoundOutlook => {
  const { available, willRetry, recorderStatus, script } = sound;
  const without = reasonWithout(sound);
  const isPreparing = recorderStatus === 'preparing' || script === 'preparing' || willRetry;
  const unproposed = !without && isScanned(sound) && script === 'idle';
  const isOpen = !without && (!isScanned(sound) || unproposed);
  return {
    on: available === true,
    // For a recorder's drive nobody needs to wait: the film says what it needs.
    waiting:
      available === null || (available && recorderStatus !== 'away' && (isPreparing || isOpen)),
    unproposed: unproposed && !isPreparing,
    without,
  };
};
