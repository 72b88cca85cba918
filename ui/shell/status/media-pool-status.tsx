import { useMediaPool } from '../../mediapool/project.ts';
import { useMediaPoolRun } from '../../mediapool/run.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { useRevisionActive } from './revision-activity.ts';
import { StatusLine } from './status-line.tsx';

/** The media pool's film, which any other product's own work goes before. */
export const useMediaPoolReport = (): RunReport & { error: string } => {
  const run = useMediaPoolRun(({ status }) => status);
  const failure = useMediaPoolRun(({ error }) => error);
  // As its card counts it: the share of the bytes would be a second, other number beside that.
  const uploadProgress = useMediaPoolRun(({ stage, progress }) =>
    stage === 'Uploading' ? progress : null,
  );
  const { error, showsResult } = useMediaPool();
  const ended = showsResult ? 'done' : 'idle';
  const status = run === 'idle' ? ended : run;
  return { status: error ? 'error' : status, uploadProgress, error: failure ?? error ?? '' };
};

/** In the header, as for other products that need the window's width. */
export const MediaPoolStatus = () => {
  const { status, activity } = describeRun(useMediaPoolReport(), useRevisionActive());
  return <StatusLine status={status} activity={status === 'processing' ? activity : null} />;
};
