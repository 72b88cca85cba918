import { useClassicProject } from '../classic/classic-project.ts';
import { useProduct } from '../product.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { WithRunReport } from './film-status.tsx';
import { LastFilm } from './last-film.tsx';
import { useRevisionActive } from './revision-activity.ts';
import { StatusColumn } from './status-column.tsx';

const Column = ({ report }: { report: RunReport }) => {
  const { status, activity } = describeRun(report, useRevisionActive());
  const lastOutputPath = useClassicProject(({ outputPath }) => outputPath);
  const hidesOutput = useProduct(({ mode }) => mode === 'zaze');
  return (
    <StatusColumn status={status} activity={activity}>
      {lastOutputPath && !hidesOutput && (
        <LastFilm path={lastOutputPath} isDone={report.status === 'done'} />
      )}
    </StatusColumn>
  );
};

/** At the right edge of the views: how the run is getting on, and the last film that was exported. */
export const StatusSidebar = () => <WithRunReport View={Column} />;
