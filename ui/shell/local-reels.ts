import { createLocalReels } from '../reels/picker/local-reels.ts';

/** The reels of this window: a run goes on behind whatever else is shown. */
export const localReels = createLocalReels();
