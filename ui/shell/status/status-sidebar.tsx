import { useLastFilm } from '../../mediapool/last-film.ts';
import { useMediaPool } from '../../mediapool/project.ts';
import { useMediaPoolRun } from '../../mediapool/run.ts';
import { useProduct } from '../product.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { WithRunReport } from './film-status.tsx';
import { LastFilm } from './last-film.tsx';
import { useReelReport } from './reel-status.tsx';
import { useRevisionActive } from './revision-activity.ts';
import { StatusColumn } from './status-column.tsx';

/** The media pool's film, which any other product's own work goes before. */
const useMediaPoolReport = (): RunReport & { error: string } => {
  const run = useMediaPoolRun(({ status }) => status);
  const failure = useMediaPoolRun(({ error }) => error);
  const uploadProgress = useMediaPoolRun(({ stage, uploadPct }) =>
    stage === 'Uploading' ? uploadPct : null,
  );
  const { error, showsResult } = useMediaPool();
  const ended = showsResult ? 'done' : 'idle';
  const status = run === 'idle' ? ended : run;
  return { status: error ? 'error' : status, uploadProgress, error: failure ?? error ?? '' };
};

const Column = ({ report: own }: { report: RunReport }) => {
  const [pool, reel] = [useMediaPoolReport(), useReelReport()];
  const mode = useProduct((product) => product.mode);
  const isMovie = mode === 'full-movie';
  const local = mode === 'reels' ? reel : pool;
  const report = isMovie || own.status === 'processing' ? own : { ...own, ...local };
  const { status, activity } = describeRun(report, useRevisionActive());
  const poolFilm = useLastFilm();
  const lastOutputPath = mode === 'reels' ? reel.film : poolFilm;
  return (
    <StatusColumn status={status} activity={activity} error={isMovie ? '' : local.error}>
      {lastOutputPath && !isMovie && (
        <LastFilm path={lastOutputPath} isDone={report.status === 'done'} />
      )}
    </StatusColumn>
  );
};

/** At the right edge of the views: how the run is getting on, and the last film that was exported. */
export const StatusSidebar = () => <WithRunReport View={Column} />;
