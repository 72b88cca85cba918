/*
 * For a signed-in user, starts sending the waiting feedback and then the shot feedback; for a
 * maintainer, it also passes the service's training pairs to the desktop bridge. Nothing is
 * awaited.
 */
import { desktopBridge } from '../../bridge.ts';
import { listTrainingBackupPairs } from '../../service/feedback.ts';
import { isMaintainer } from '../../service/maintainer.ts';
import { isAuthenticated } from '../../service/session.ts';
import type { Queues } from './queues.ts';

const syncTrainingBackup = async (): Promise<void> => {
  const { pairs = [] } = await listTrainingBackupPairs();
  await desktopBridge()?.syncTrainingBackup(pairs);
};

/** Sends what did not arrive the last time; what fails again stays for the next one. */
export const resendPending = ({ feedback, shots }: Queues): void => {
  if (!isAuthenticated()) return;
  // The list only makes sure that entries are objects, so one without its parts is passed over.
  for (const entry of feedback.readPendingFeedback())
    if (entry.id && entry.jobId && entry.payload)
      feedback.sendPendingFeedback(entry).catch(() => {});
  shots.resendPendingShotFeedback();
  if (isMaintainer()) syncTrainingBackup().catch(() => {});
};
