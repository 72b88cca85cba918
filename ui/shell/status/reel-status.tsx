import { useStore } from 'zustand';
import { localReels } from '../local-reels.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { StatusLine } from './status-line.tsx';

/** The reel that is being cut on this computer, or what became of the last one. */
export const useReelReport = (): RunReport & { error: string; film: string | null } => {
  const run = useStore(localReels.state, (reels) => reels.run);
  return {
    status: run && !run.isLeft ? run.status : 'idle',
    indeterminateActivity: true,
    error: run?.error ?? '',
    film: run?.film?.path ?? null,
  };
};

export const ReelStatus = () => {
  const { status, activity } = describeRun(useReelReport(), false);
  return <StatusLine status={status} activity={status === 'processing' ? activity : null} />;
};
