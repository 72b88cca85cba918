import './projects-view.css';
import { Cloud, Film, Play } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { LegacyProject } from '../../common/projects/records.ts';
import { baseName } from '../projects/uploads/cloud-names.ts';
import type { CloudJob } from '../service/jobs.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { useLists } from './lists.ts';
import { jobProductKind, localProjectKind, type ProductKind } from './projects-list/job-kinds.ts';
import { cloudJobStatusColor, cloudJobStatusText } from './projects-list/job-status.ts';
import { fullMovieStatusSummary } from './projects-list/movie-status.ts';
import {
  buildProjectRows,
  mergeProjectRowsByTime,
  type ProjectsListRow,
} from './projects-list/rows.ts';

const tabs: { kind: ProductKind; label: string }[] = [
  { kind: 'highlights', label: 'Highlights' },
  { kind: 'zaze', label: 'Full movie' },
  { kind: 'reel', label: 'Reels' },
];

const twoDigits = (number: number): string => String(number).padStart(2, '0');

const dateOf = (time: number): string => {
  const date = new Date(time);
  const day = [date.getDate(), date.getMonth() + 1].map(twoDigits).join('/');
  return `${day}/${date.getFullYear()}`;
};

const clockOf = (time: number): string => {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(':');
};

interface RowProps {
  icon: ReactNode;
  ready: boolean;
  name?: string;
  meta: ReactNode;
  time: number;
}

const Row = ({ icon, ready, name, meta, time }: RowProps) => (
  <li className="project-row">
    <span className="project-icon" data-ready={ready} aria-hidden="true">
      {icon}
    </span>
    <div className="project-text">
      <h2>{name || 'Untitled'}</h2>
      <p>{meta}</p>
    </div>
    {time > 0 && (
      <p className="project-time">
        {dateOf(time)} <span>{clockOf(time)}</span>
      </p>
    )}
  </li>
);

const CloudJobRow = ({ job, time }: { job: CloudJob; time: number }) => {
  const { name, status, errorMessage } = job;
  const reason = status === 'error' || status === 'cancelled' ? errorMessage : '';
  return (
    <Row
      icon={status === 'done' ? <Play /> : <Cloud />}
      ready={status === 'done'}
      name={name?.replace(/\s*· Veloran$/, '')}
      meta={
        <>
          <i style={{ background: cloudJobStatusColor(status) }} />
          {cloudJobStatusText(job)}
          {reason && ` · ${sanitizeErrorMessage(reason)}`}
        </>
      }
      time={time}
    />
  );
};

const detailsOf = ({ status, mpClips = [], songPath }: LegacyProject): string => {
  if (status === 'draft') return 'Draft';
  const song = songPath ? ` · ♪ ${baseName(songPath)}` : '';
  return `${mpClips.length} clips${song}`;
};

const LocalProjectRow = ({
  project,
  jobs,
  time,
}: {
  project: LegacyProject;
  jobs?: CloudJob[];
  time: number;
}) => {
  const summary = project.type === 'zaze' ? fullMovieStatusSummary(project, jobs) : null;
  const ready = summary?.label === 'Ready' && project.status !== 'draft';
  return (
    <Row
      icon={ready ? <Play /> : <Film />}
      ready={ready}
      name={project.name}
      meta={summary && project.status !== 'draft' ? summary.text : detailsOf(project)}
      time={time}
    />
  );
};

/** What is saved on this computer and what the service works on, the newest first. */
export const ProjectsView = () => {
  const { projects, jobs, projectsLoaded, jobsLoaded } = useLists();
  const [shown, show] = useState<ProductKind>('highlights');
  const isLoading = !projectsLoaded || !jobsLoaded;

  const { cloudRows, localRows, movieJobs } = buildProjectRows(projects, jobs);
  const rowsOf: Record<ProductKind, ProjectsListRow[]> = { highlights: [], zaze: [], reel: [] };
  for (const row of mergeProjectRowsByTime(localRows, cloudRows)) {
    const kind =
      row.kind === 'cloud' ? jobProductKind(row.project, projects) : localProjectKind(row.project);
    rowsOf[kind].push(row);
  }
  const rows = rowsOf[shown];
  const label = tabs.find(({ kind }) => kind === shown)?.label;

  return (
    <section className="projects-view">
      <h1 className="ui-title">Projects</h1>
      <div className="projects-tabs" role="tablist">
        {tabs.map((tab) => {
          const { length } = rowsOf[tab.kind];
          return (
            <button
              key={tab.kind}
              type="button"
              className="ui-tab"
              role="tab"
              aria-selected={tab.kind === shown}
              onClick={() => show(tab.kind)}
            >
              <span data-label={tab.label}>{tab.label}</span>
              {!isLoading && length > 0 && <small className="tabular">{length}</small>}
            </button>
          );
        })}
      </div>
      {isLoading && (
        <p className="projects-loading" role="status">
          Loading…
        </p>
      )}
      {!isLoading && rows.length === 0 && (
        <div className="ui-empty">
          <h1>No {label} projects yet</h1>
          <p>Everything you make is saved here automatically</p>
        </div>
      )}
      {!isLoading && rows.length > 0 && (
        <ul className="projects-rows">
          {rows.map((row) =>
            row.kind === 'cloud' ? (
              <CloudJobRow key={row.project.jobId} job={row.project} time={row.time} />
            ) : (
              <LocalProjectRow
                key={row.project.id}
                project={row.project}
                jobs={movieJobs.get(row.project.id ?? '')}
                time={row.time}
              />
            ),
          )}
        </ul>
      )}
    </section>
  );
};
