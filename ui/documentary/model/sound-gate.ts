import type { DocumentaryPlan, SoundType } from '../../../common/films/documentary.ts';
import type { AudioScanState } from '../../../common/films/sound-map.ts';

/** Whether a film can be made with its documentary now. */

/** Said wherever the documentary cannot get its sound. */
export const SOUND_UNAVAILABLE = 'Sound unavailable';
export const PREPARING_SOUND = 'Preparing sound';
/** Said where a film would wait for ever: excerpts are proposed on the Tag step alone. */
export const SPEECH_UNCHOSEN = 'The film’s speech isn’t chosen yet. Open Tag to choose it.';

/** What ends by itself once the Tag step is open. */
export const endsOnTag = (message: string): boolean =>
  message === PREPARING_SOUND || message === SPEECH_UNCHOSEN;

/** 'away': one that was never heard is not there. */
export type RecorderStatus = 'idle' | 'preparing' | 'done' | 'failed' | 'away';

/** What was heard in the footage, and the sound of the recorders over it. */
export interface SoundProgress {
  scan: AudioScanState;
  /** Of the footage that is there now. */
  signature: string;
  recorderStatus: RecorderStatus;
}

const isHeard = ({ scan, signature, recorderStatus }: SoundProgress): boolean =>
  scan.signature === signature &&
  scan.status === 'done' &&
  Boolean(scan.map) &&
  recorderStatus !== 'preparing';

interface Gate extends SoundProgress {
  requested: boolean;
  /** The service offers documentaries. */
  available: boolean;
  plan: DocumentaryPlan | null;
  /** The film is made without its documentary. */
  fallback?: boolean;
}

/** Why no film can be made yet; empty when one can. */
export const documentarySoundGateMessage = (gate: Gate): string => {
  const { requested, available, plan, fallback = false, scan, recorderStatus } = gate;
  if (!requested || fallback || !plan?.clips.length) return '';
  if (!available) return SOUND_UNAVAILABLE;
  if (!isHeard(gate)) return scan.status === 'failed' ? SOUND_UNAVAILABLE : PREPARING_SOUND;
  return recorderStatus === 'failed' ? SOUND_UNAVAILABLE : '';
};

interface FirstRound extends SoundProgress {
  initialRound: boolean;
  plan: DocumentaryPlan | null;
  /** Those chosen now. */
  types?: SoundType[];
}

const setText = (types: SoundType[] = []): string => JSON.stringify([...types].sort());

/** The script has all that the project's first film needs of it. */
export const documentaryReadyForInitialRound = (round: FirstRound): boolean => {
  const { initialRound, plan, types, recorderStatus } = round;
  if (!initialRound || !plan?.music || plan.clips.length === 0) return false;
  return isHeard(round) && recorderStatus !== 'failed' && setText(plan.types) === setText(types);
};
