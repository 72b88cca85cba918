import { giveUpPreparing } from './live/preparing-away.ts';
import { giveUpFlows } from './montage/open-flows.ts';
import { giveUpCloudRuns } from './multicam/cloud-run.ts';

/**
 * Footage of chapters goes up on, and Live chapters are prepared, whichever movie is open. Not so for an
 * account that signs out, or a full movie that is removed.
 */
export const giveUpUploads = (movieId?: string): void => {
  giveUpCloudRuns(movieId);
  giveUpFlows(movieId);
  giveUpPreparing(movieId);
};
