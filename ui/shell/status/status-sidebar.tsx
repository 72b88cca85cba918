/*
 * Chooses which run the status column tells of and adds the last film under it. The product's mode
 * decides between the window's own run and the local ones of the media pool or the reels.
 */
import { useLastFilm } from '../../mediapool/last-film.ts';
import { useProduct } from '../product.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { WithRunReport } from './film-status.tsx';
import { LastFilm } from './last-film.tsx';
import { useMediaPoolReport } from './media-pool-status.tsx';
import { useReelReport } from './reel-status.tsx';
import { useRevisionActive } from './revision-activity.ts';
import { StatusColumn } from './status-column.tsx';

const Column = ({ report: own }: { report: RunReport }) => {
  // Both hooks run in every mode, because React needs the same hooks in the same order on each
  // render.
  const [pool, reel] = [useMediaPoolReport(), useReelReport()];
  const mode = useProduct((product) => product.mode);
  const isMovie = mode === 'full-movie';
  const local = mode === 'reels' ? reel : pool;
  // An own run in progress wins. Otherwise the local fields are laid over it: own 'idle' with a
  // pool that is 'done' shows 'done'.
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
