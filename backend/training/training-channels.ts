/*
 * Binds the training channels to the functions that do their work, and hands them the
 * application's folders and desktop.
 */
import type { Feature } from '../channels.ts';
import { mirrorBackup } from './backup-mirror.ts';
import { openCorrectionImage } from './correction-image.ts';
import { createShotPairs } from './shot-pairs.ts';

export const trainingChannels: Feature = (app) => {
  // Made once for the application, not for each call: its map of running tasks has to be shared
  // for requests to queue.
  const saveShotPair = createShotPairs(app.folders);
  return {
    'save-shot-feedback-pair': (_caller, pair) => saveShotPair(pair),
    'sync-training-backup': (_caller, { pairs }) => mirrorBackup(app.folders.desktop, pairs),
    'open-correction-image': (_caller, { data }) => openCorrectionImage(app, data),
  };
};
