/*
 * Shows the projects page: one tab for each kind of product, filled with local projects and cloud
 * jobs in a single list. `useRows` joins the stores of projects, jobs and films, sorts the rows
 * into the tabs and works out dates for the names. The page then draws the chosen tab, picking a
 * cloud or a local row by the kind of each entry. Capture times arrive later than the rows, so
 * names may change after the first drawing while the rows stay as they are.
 */
import './projects-view.css';
import { Rows3 } from 'lucide-react';
import { type ReactNode, useDeferredValue, useEffect, useMemo, useState } from 'react';
import { desktopBridge } from '../../bridge.ts';
import { EmptyState } from '../../kit/empty-state.tsx';
import { ErrorBoundary } from '../../kit/error-boundary.tsx';
import { moveRowsInUse } from '../../kit/moving-rows.ts';
import { Tabs } from '../../kit/tabs.tsx';
import {
  chapterOfFullMovie,
  isVeloranJob,
  jobProductKind,
  localProjectKind,
  type ProductKind,
} from '../../projects/jobs/job-kinds.ts';
import { projectOfJob } from '../../projects/jobs/project-of-job.ts';
import {
  useAreListsLoading,
  useMoreToComeHint,
  useProjectsAndJobs,
  useUnheardHint,
} from '../../projects/jobs/projects-and-jobs.ts';
import { CANNOT_READ } from '../opening/open-project.ts';
import { savedProjectForJob } from '../opening/project-order.ts';
import { useProduct } from '../product.ts';
import { filmsWithoutJob, jobsToShow } from '../projects-list/films-without-job.ts';
import {
  buildProjectRows,
  jobsWithRow,
  mergeProjectRowsByTime,
  type ProjectsListRow,
} from '../projects-list/rows.ts';
import { useCloudFilms } from './cloud-films.tsx';
import { CloudJobRow } from './cloud-job-row.tsx';
import { LocalProjectRow } from './local-project-row.tsx';
import {
  type CaptureTimes,
  chapterDateRecords,
  shownJobName,
  shownMovieName,
  undatedPaths,
  withGuessedDates,
} from './movie-dates.ts';
import { ProjectPoster } from './project-poster.tsx';
import { jobClips, refreshFilms, useSavedFilms } from './saved-films.ts';

/**
 * The order here is the order on screen. Each id must also be a key of `rowsOf`, which is read by
 * it.
 */
const tabs: { id: ProductKind; label: string }[] = [
  { id: 'highlights', label: 'Highlights' },
  { id: 'full-movie', label: 'Full movie' },
  { id: 'reels', label: 'Reels' },
];

/** Who comes from a product looks for its films. */
const openKind = (): ProductKind => {
  // The media pool has no tab of its own and lands on highlights; the other modes share their
  // names with the tabs.
  const { mode } = useProduct.getState();
  return mode === 'media-pool' ? 'highlights' : mode;
};

/** When the footage was filmed, asked for once for each set of paths. */
const useCaptureTimes = (paths: string[]): CaptureTimes => {
  const [times, setTimes] = useState<CaptureTimes>({});
  // Effects compare by identity, and a new array with the same paths would ask again. As a string,
  // equal lists are equal, and the effect parses it back.
  const wanted = JSON.stringify(paths);
  useEffect(() => {
    const asked: string[] = JSON.parse(wanted);
    if (asked.length === 0) return;
    // Cleared when the paths change or the page closes, so a late answer for an older set cannot
    // overwrite a newer one. A failed request leaves the times as they were.
    let isWanted = true;
    desktopBridge()
      ?.getCaptureTimes(asked, { fallbackToModified: false })
      .then((found) => isWanted && setTimes(found))
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [wanted]);
  return times;
};

/** The rows of all products, the newest first. */
const useRows = () => {
  const { projects: saved, jobs } = useProjectsAndJobs();
  const { films } = useSavedFilms();
  const { rowsOf, movieJobs, projects } = useMemo(() => {
    // Saved films join the projects here, less those that `filmsWithoutJob` leaves out. This wider
    // list is what the page later searches for the project of a job.
    const projects = [...saved, ...filmsWithoutJob(films, saved, jobsWithRow(saved, jobs))];
    const { cloudRows, localRows, movieJobs } = buildProjectRows(projects, jobsToShow(films, jobs));
    const rowsOf: Record<ProductKind, ProjectsListRow[]> = {
      highlights: [],
      'full-movie': [],
      reels: [],
    };
    // Rows are dealt out in merged order, so each tab keeps it: a reel A, a highlights B and a
    // reel C give the reels tab A, then C.
    for (const row of mergeProjectRowsByTime(localRows, cloudRows)) {
      const isCloud = row.kind === 'cloud';
      const kind = isCloud ? jobProductKind(row.project, saved) : localProjectKind(row.project);
      rowsOf[kind].push(row);
    }
    return { rowsOf, movieJobs, projects };
  }, [saved, jobs, films]);
  // From here on the steps feed each other: records, the paths of those without a date, their
  // capture times, then the guessed dates. Each is memoized apart from the rows, so new times
  // recompute `dates` without building the rows again.
  const undated = useMemo(() => chapterDateRecords(projects), [projects]);
  const times = useCaptureTimes(useMemo(() => undatedPaths(undated), [undated]));
  const dates = useMemo(() => withGuessedDates(undated, times), [undated, times]);
  const clipOf = useMemo(() => jobClips(films, saved), [films, saved]);
  return { rowsOf, movieJobs, projects, dates, clipOf };
};

/** More than a window shows: the others follow without holding it up. */
const FIRST_ROWS = 16;

/** One that cannot be drawn hides nothing of the others. */
const UnreadableRow = ({ name }: { name?: string }) => (
  <li className="project-row">
    <ProjectPoster sign="dot" />
    <div className="project-text">
      <h2>{name || 'Untitled'}</h2>
      <p>{CANNOT_READ}</p>
    </div>
  </li>
);

interface RowsProps {
  rows: ProjectsListRow[];
  children: (row: ProjectsListRow) => ReactNode;
}

/** What it works out for its row fails there alone. */
const Drawn = ({ row, draw }: { row: ProjectsListRow; draw: RowsProps['children'] }) => draw(row);

/**
 * On mounting, the deferred value starts with the first 16 rows, and React draws the full list
 * afterwards: of 40 rows, 16 appear at once and 24 follow. The page gives this component the tab
 * as its key, so a change of tab mounts it anew and gets the same short start. Each row has its
 * own error boundary, keyed by job or project id.
 */
const Rows = ({ rows, children }: RowsProps) => (
  <ul ref={moveRowsInUse} className="projects-rows">
    {useDeferredValue(rows, rows.slice(0, FIRST_ROWS)).map((row) => (
      <ErrorBoundary
        key={row.kind === 'cloud' ? row.project.jobId : row.project.id}
        fallback={<UnreadableRow name={row.project.name} />}
      >
        <Drawn row={row} draw={children} />
      </ErrorBoundary>
    ))}
  </ul>
);

/** What is saved on this computer and what the service works on. */
export const ProjectsView = () => {
  const isLoading = useAreListsLoading();
  const unheard = useUnheardHint();
  const moreToCome = useMoreToComeHint();
  const { rowsOf, movieJobs, projects, dates, clipOf } = useRows();
  // Passed uncalled, so React runs it for the first drawing only; a later change of product does
  // not move the chosen tab.
  const [shown, show] = useState(openKind);
  const cloudFilms = useCloudFilms({ fromOriginals: true });
  // Reads the films again whenever the page is opened. `void` keeps the promise from being
  // returned, as React would take a returned value for the cleanup.
  useEffect(() => void refreshFilms(), []);

  // Any rows are shown even while lists are still loading. With none, the page says it is loading,
  // and only after that does it say the tab is empty.
  const rows = rowsOf[shown];
  const label = tabs.find(({ id }) => id === shown)?.label;

  return (
    <section className="projects-view">
      <header>
        <h1 className="ui-title">Projects</h1>
        {rows.length > 0 && moreToCome && <p role="status">{moreToCome}</p>}
      </header>
      <Tabs
        label="Products"
        tabs={tabs.map(({ id, label }) => {
          // The tab has no number while loading or when it is empty, so a 0 never appears.
          const { length } = rowsOf[id];
          return { id, label, count: isLoading || length === 0 ? undefined : length };
        })}
        chosen={shown}
        onChoose={show}
      />
      {!isLoading && rows.length === 0 && (
        <EmptyState icon={Rows3} title={`No ${label} projects yet`}>
          {unheard ?? 'Everything you make is saved here automatically'}
        </EmptyState>
      )}
      {rows.length > 0 && (
        <Rows key={shown} rows={rows}>
          {({ kind, project, time }) =>
            kind === 'cloud' ? (
              <CloudJobRow
                job={project}
                name={shownJobName(project, dates)}
                isHighlights={
                  isVeloranJob(project) || chapterOfFullMovie(project, projects) !== null
                }
                projectId={
                  (savedProjectForJob(projects, project) ?? projectOfJob(projects, project))?.id
                }
                clip={clipOf(project)}
                time={time}
                download={cloudFilms.downloadOf(project)}
                {...cloudFilms.actions}
              />
            ) : (
              <LocalProjectRow
                project={project}
                name={
                  project.type === 'zaze' ? shownMovieName(project, dates) : (project.name ?? '')
                }
                jobs={movieJobs.get(project.id ?? '')}
                time={time}
              />
            )
          }
        </Rows>
      )}
      {isLoading && rows.length === 0 && (
        <p className="projects-loading" role="status">
          Loading…
        </p>
      )}
      {cloudFilms.player}
    </section>
  );
};
