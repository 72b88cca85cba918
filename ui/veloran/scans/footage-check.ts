import type { FlowState } from '../../../common/films/flow.ts';
import type { SoundOutlook } from '../../documentary/model/film-sound.ts';
import {
  footageSignature,
  isDupScanComplete,
  signatureCovers,
} from '../../film/model/scan-records.ts';
import { dupScanRetryDelay } from '../../film/model/scan-session.ts';
import type { FootageState } from '../footage/footage.ts';
import { soundScanRetryDelay } from './sound-scan.ts';

/**
 * How far the scans of a film's footage are together. "running" also says that a failed one is tried
 * again by itself; "failed" that only the user can have it go on.
 */
export type FootageCheck = 'idle' | 'running' | 'done' | 'failed';

type ScannedFilm = Pick<FlowState, 'files' | 'dupScan' | 'audioScan'>;

const pictureCheck = ({ dupScan, files }: ScannedFilm, mayGoOn: boolean): FootageCheck => {
  if (isDupScanComplete(dupScan, files, true)) return 'done';
  const signature = footageSignature(files);
  if (signatureCovers(dupScan, signature)) {
    // The service has all it needs, wherever the footage is now.
    if (dupScan.status === 'waiting') return 'running';
    if (
      mayGoOn &&
      (dupScan.status === 'preparing' || dupScanRetryDelay(dupScan, signature) !== null)
    )
      return 'running';
  }
  return dupScan.status === 'failed' || dupScan.status === 'disabled' ? 'failed' : 'idle';
};

const soundCheck = (
  { audioScan, files }: ScannedFilm,
  { waiting, without }: SoundOutlook,
  mayGoOn: boolean,
): FootageCheck => {
  if (without) return 'done';
  const signature = footageSignature(files);
  if (audioScan.signature !== signature) return 'idle';
  if (audioScan.status === 'done') return waiting ? 'running' : 'done';
  const willRetry = soundScanRetryDelay(audioScan, signature, 0) !== null;
  if (mayGoOn && (audioScan.status === 'preparing' || willRetry)) return 'running';
  return audioScan.status === 'failed' ? 'failed' : 'idle';
};

export const footageCheckOf = (
  film: ScannedFilm,
  { reach, confirmed }: FootageState,
  sound: SoundOutlook,
): FootageCheck => {
  const mayGoOn = reach === 'online' && confirmed;
  const checks = [pictureCheck(film, mayGoOn)];
  if (sound.on) checks.push(soundCheck(film, sound, mayGoOn));
  const one = (['failed', 'running', 'idle'] as const).find((check) => checks.includes(check));
  // Nothing begins by itself on footage that was opened with its film.
  const isLeft = one === 'idle' && reach === 'online' && !confirmed && film.files.length > 0;
  return isLeft ? 'failed' : (one ?? 'done');
};
