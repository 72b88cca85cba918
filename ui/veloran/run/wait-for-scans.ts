/*
 * Holds a run back until the scans of its footage have settled, by reading the film's state afresh
 * between pauses. The footage scan is required, so whatever ends without a complete result throws
 * footageCheckIncomplete. The sound is optional, and its wait ends in null instead. Both look at
 * the abort signal at the start of a round, so an abort during a pause takes effect after that
 * pause.
 */
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { StoredSoundMap } from '../../../common/films/sound-map.ts';
import { footageCheckIncomplete } from '../../film/model/quality-review.ts';
import {
  footageSignature,
  isDupScanComplete,
  signatureCovers,
} from '../../film/model/scan-records.ts';
import type { FilmStore } from '../../film/saving.ts';
import { throwIfAborted } from '../../projects/uploads/upload-errors.ts';
import { pause } from '../../shared/pause.ts';
import type { FootageScan, SoundScan } from '../scans/scans.ts';

const LONGEST_PAUSE_MS = 3000;
const SOUND_PAUSE_MS = 1500;

const isWaiting = ({ status }: DupScanSession): boolean =>
  status === 'preparing' || status === 'waiting';

export const waitForFootageScan = async (
  film: FilmStore,
  scan: FootageScan,
  signal: AbortSignal,
): Promise<void> => {
  for (;;) {
    throwIfAborted(signal);
    const { dupScan, files } = film.getState();
    if (dupScan.status === 'done') {
      if (!isDupScanComplete(dupScan, files)) throw footageCheckIncomplete();
      return;
    }
    if (!isWaiting(dupScan)) throw footageCheckIncomplete();
    // Preparing has no time limit here and just gives a full pause. A waiting scan with 1200 ms
    // left is looked at again after 1200 ms, and times out then unless it has finished.
    const left = dupScan.status === 'preparing' ? LONGEST_PAUSE_MS : scan.timeLeft();
    if (left <= 0) {
      scan.timeOut(dupScan);
      throw footageCheckIncomplete();
    }
    await pause(Math.min(left, LONGEST_PAUSE_MS));
  }
};

/** Null when nobody asked for the sound, or when it cannot be had: the film goes on without. */
export const waitForSoundMap = async (
  film: FilmStore,
  scan: SoundScan,
  signal: AbortSignal,
): Promise<StoredSoundMap | null> => {
  if (!scan.isInUse()) return null;
  for (;;) {
    throwIfAborted(signal);
    const { audioScan, files } = film.getState();
    // A map or a failure that belongs to other footage must not end the wait.
    const isCurrent = signatureCovers(audioScan, footageSignature(files));
    if (isCurrent && audioScan.status === 'done' && audioScan.map) return audioScan.map;
    if (isCurrent && audioScan.status === 'failed' && !scan.willRetry()) return null;
    await pause(SOUND_PAUSE_MS);
  }
};
