import { giveUpFlows, hasFlowsAway } from './montage/open-flows.ts';
import { giveUpCloudRuns, hasCloudRuns } from './multicam/cloud-run.ts';

/** Footage of chapters goes up on, whichever movie is open. */
export const hasUploadsAway = (): boolean => hasCloudRuns() || hasFlowsAway();

/** For an account that signs out, or a full movie that is removed: its footage stays here. */
export const giveUpUploads = (movieId?: string): void => {
  giveUpCloudRuns(movieId);
  giveUpFlows(movieId);
};
