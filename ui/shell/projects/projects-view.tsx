import './projects-view.css';
import {
  type ReactNode,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { desktopBridge } from '../../bridge.ts';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { Tabs } from '../../kit/tabs.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { useProjectsAndJobs } from '../projects-and-jobs.ts';
import { filmsWithoutJob } from '../projects-list/films-without-job.ts';
import {
  chapterOfFullMovie,
  isVeloranJob,
  jobProductKind,
  localProjectKind,
  type ProductKind,
} from '../projects-list/job-kinds.ts';
import { revealInFolder } from '../projects-list/reveal.ts';
import {
  buildProjectRows,
  mergeProjectRowsByTime,
  type ProjectsListRow,
} from '../projects-list/rows.ts';
import { WatchPlayerModal } from '../results/watch-player.tsx';
import { CloudJobRow } from './cloud-job-row.tsx';
import { createDownloads, IDLE } from './downloads.ts';
import { deleteJob } from './job-actions.ts';
import { LocalProjectRow } from './local-project-row.tsx';
import {
  type CaptureTimes,
  chapterDateRecords,
  shownJobName,
  shownMovieName,
  undatedPaths,
  withGuessedDates,
} from './movie-dates.ts';
import { jobClips, refreshFilms, useSavedFilms } from './saved-films.ts';

const tabs: { id: ProductKind; label: string }[] = [
  { id: 'highlights', label: 'Highlights' },
  { id: 'zaze', label: 'Full movie' },
  { id: 'reel', label: 'Reels' },
];

/** When the footage was filmed, asked for once for each set of paths. */
const useCaptureTimes = (paths: string[]): CaptureTimes => {
  const [times, setTimes] = useState<CaptureTimes>({});
  const wanted = JSON.stringify(paths);
  useEffect(() => {
    const asked: string[] = JSON.parse(wanted);
    if (asked.length === 0) return;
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
  const { projects: saved, jobs, jobsKnown } = useProjectsAndJobs();
  const { films } = useSavedFilms();
  const { rowsOf, movieJobs, projects } = useMemo(() => {
    const projects = [...saved, ...filmsWithoutJob(films, saved, jobs, jobsKnown)];
    const { cloudRows, localRows, movieJobs } = buildProjectRows(projects, jobs);
    const rowsOf: Record<ProductKind, ProjectsListRow[]> = { highlights: [], zaze: [], reel: [] };
    for (const row of mergeProjectRowsByTime(localRows, cloudRows)) {
      const isCloud = row.kind === 'cloud';
      const kind = isCloud ? jobProductKind(row.project, saved) : localProjectKind(row.project);
      rowsOf[kind].push(row);
    }
    return { rowsOf, movieJobs, projects };
  }, [saved, jobs, jobsKnown, films]);
  const undated = useMemo(() => chapterDateRecords(projects), [projects]);
  const times = useCaptureTimes(useMemo(() => undatedPaths(undated), [undated]));
  const dates = useMemo(() => withGuessedDates(undated, times), [undated, times]);
  const clipOf = useMemo(() => jobClips(films, saved), [films, saved]);
  return { rowsOf, movieJobs, projects, dates, clipOf };
};

/** More than a window shows: the others follow without holding it up. */
const FIRST_ROWS = 16;

interface RowsProps {
  rows: ProjectsListRow[];
  children: (row: ProjectsListRow) => ReactNode;
}

const Rows = ({ rows, children }: RowsProps) => (
  <ul className="projects-rows">
    {useDeferredValue(rows, rows.slice(0, FIRST_ROWS)).map(children)}
  </ul>
);

/** What is saved on this computer and what the service works on. */
export const ProjectsView = () => {
  const isLoading = useProjectsAndJobs((lists) => !lists.projectsLoaded || !lists.jobsLoaded);
  const { rowsOf, movieJobs, projects, dates, clipOf } = useRows();
  const [shown, show] = useState<ProductKind>('highlights');
  const [watched, watch] = useState<CloudJob | null>(null);
  const [doomed, doom] = useState<CloudJob | null>(null);
  const [downloads] = useState(createDownloads);
  const phases = useStore(downloads.state);
  useLayoutEffect(refreshFilms, []);
  useEffect(() => downloads.follow(), [downloads]);

  const rows = rowsOf[shown];
  const label = tabs.find(({ id }) => id === shown)?.label;
  const save = (job: CloudJob) => void downloads.save(job);

  return (
    <section className="projects-view">
      <h1 className="ui-title">Projects</h1>
      <Tabs
        label="Products"
        tabs={tabs.map(({ id, label }) => {
          const { length } = rowsOf[id];
          return { id, label, count: isLoading || length === 0 ? undefined : length };
        })}
        chosen={shown}
        onChoose={show}
      />
      {isLoading && (
        <p className="projects-loading" role="status">
          Loading…
        </p>
      )}
      {!isLoading && rows.length === 0 && (
        <EmptyState title={`No ${label} projects yet`}>
          Everything you make is saved here automatically
        </EmptyState>
      )}
      {!isLoading && rows.length > 0 && (
        <Rows key={shown} rows={rows}>
          {({ kind, project, time }) =>
            kind === 'cloud' ? (
              <CloudJobRow
                key={project.jobId}
                job={project}
                name={shownJobName(project, dates)}
                isVeloran={isVeloranJob(project) || chapterOfFullMovie(project, projects) !== null}
                clip={clipOf(project)}
                time={time}
                download={phases[project.jobId] ?? IDLE}
                onSave={save}
                onWatch={watch}
                onDelete={doom}
              />
            ) : (
              <LocalProjectRow
                key={project.id}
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
      <ConfirmDialog
        open={doomed !== null}
        danger
        title="Delete project?"
        message={`"${doomed?.name || 'Untitled'}" will be removed permanently, including its files on the cloud.`}
        confirmLabel="Delete"
        onCancel={() => doom(null)}
        onConfirm={() => {
          doom(null);
          if (doomed) void deleteJob(doomed.jobId);
        }}
      />
      {watched?.resultUrl && (
        <WatchPlayerModal
          url={watched.resultUrl}
          title={watched.name}
          jobId={watched.jobId}
          downloadPhase={phases[watched.jobId]}
          onDownload={() => save(watched)}
          onRevealSaved={revealInFolder}
          onClose={() => watch(null)}
        />
      )}
    </section>
  );
};
