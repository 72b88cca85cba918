import { useClassicProject } from '../classic/classic-project.ts';
import { useLastFilm } from '../classic/last-film.ts';
import { useClassicRun } from '../classic/run.ts';
import { useProduct } from '../product.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { WithRunReport } from './film-status.tsx';
import { LastFilm } from './last-film.tsx';
import { useRevisionActive } from './revision-activity.ts';
import { StatusColumn } from './status-column.tsx';

/** The media pool's film, which any other product's own work goes before. */
const useClassicReport = (): RunReport & { error: string } => {
  const run = useClassicRun(({ status }) => status);
  const failure = useClassicRun(({ error }) => error);
  const uploadProgress = useClassicRun(({ stage, uploadPct }) =>
    stage === 'Uploading' ? uploadPct : null,
  );
  const { error, showsResult } = useClassicProject();
  const ended = showsResult ? 'done' : 'idle';
  const status = run === 'idle' ? ended : run;
  return { status: error ? 'error' : status, uploadProgress, error: failure ?? error ?? '' };
};

const Column = ({ report: own }: { report: RunReport }) => {
  const classic = useClassicReport();
  const isMovie = useProduct(({ mode }) => mode === 'zaze');
  const report = isMovie || own.status === 'processing' ? own : { ...own, ...classic };
  const { status, activity } = describeRun(report, useRevisionActive());
  const lastOutputPath = useLastFilm();
  return (
    <StatusColumn status={status} activity={activity} error={isMovie ? '' : classic.error}>
      {lastOutputPath && !isMovie && (
        <LastFilm path={lastOutputPath} isDone={report.status === 'done'} />
      )}
    </StatusColumn>
  );
};

/** At the right edge of the views: how the run is getting on, and the last film that was exported. */
export const StatusSidebar = () => <WithRunReport View={Column} />;
