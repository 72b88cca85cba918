import { giveUpFlows } from './montage/open-flows.ts';
import { giveUpCloudRuns } from './multicam/cloud-run.ts';

/**
 * Footage of chapters goes up on, whichever movie is open. It stays here for an account that signs out,
 * or a full movie that is removed.
 */
export const giveUpUploads = (movieId?: string): void => {
  giveUpCloudRuns(movieId);
  giveUpFlows(movieId);
};
