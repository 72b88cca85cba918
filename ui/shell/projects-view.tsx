/*
 * Shows the projects page: a tab for each product, and under the chosen one its projects and cloud
 * jobs. Both lists come from one hook, are matched so that a job and its project don't both take a
 * row, merged by time and then dealt out to the tabs. Everything is worked out anew on each
 * render; the chosen tab is the only state kept here. Cloud jobs and local projects have a row
 * component each, and both hand their parts to the same plain layout.
 */
import './projects-view.css';
import { type ReactNode, useState } from 'react';
import type { LegacyProject } from '../../common/projects/records.ts';
import { EmptyState } from '../kit/empty-state.tsx';
import { Tabs } from '../kit/tabs.tsx';
import { baseName } from '../projects/uploads/cloud-names.ts';
import type { CloudJob } from '../service/jobs.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { ProjectPoster } from './project-poster.tsx';
import { useProjectsAndJobs } from './projects-and-jobs.ts';
import { firstClipOf } from './projects-list/first-clip.ts';
import { jobProductKind, localProjectKind, type ProductKind } from './projects-list/job-kinds.ts';
import { cloudJobStatusColor, cloudJobStatusText } from './projects-list/job-status.ts';
import { fullMovieStatusSummary } from './projects-list/movie-status.ts';
import {
  buildProjectRows,
  mergeProjectRowsByTime,
  type ProjectsListRow,
} from './projects-list/rows.ts';

/**
 * The ids double as keys of the row lists in the view, and the labels also appear in the text for
 * an empty tab.
 */
const tabs: { id: ProductKind; label: string }[] = [
  { id: 'highlights', label: 'Highlights' },
  { id: 'zaze', label: 'Full movie' },
  { id: 'reel', label: 'Reels' },
];

const twoDigits = (number: number): string => String(number).padStart(2, '0');

const dateOf = (time: number): string => {
  const date = new Date(time);
  // getMonth() counts from 0, so 5 March gives [5, 3] and reads 05/03 before the year is added.
  const day = [date.getDate(), date.getMonth() + 1].map(twoDigits).join('/');
  return `${day}/${date.getFullYear()}`;
};

/**
 * Hours and minutes in the computer's own time zone, as with the date: five past nine in the
 * morning is 09:05.
 */
const clockOf = (time: number): string => {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(':');
};

interface RowProps {
  poster: ReactNode;
  name?: string;
  meta: ReactNode;
  /**
   * Milliseconds, as Date takes them; at 0 the row leaves out date and clock rather than show
   * 1970.
   */
  time: number;
}

/**
 * An empty name counts as a missing one, and both read 'Untitled'.
 */
const Row = ({ poster, name, meta, time }: RowProps) => (
  <li className="project-row">
    {poster}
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

interface CloudJobRowProps {
  job: CloudJob;
  /** The project on this computer that it was made from. */
  project?: LegacyProject;
  time: number;
}

const CloudJobRow = ({ job, project, time }: CloudJobRowProps) => {
  const { name, status, errorMessage, progress } = job;
  // Named by what is over, so a status that this code doesn't know counts as under way and may
  // show progress.
  const isUnderWay = !['done', 'error', 'cancelled'].includes(status);
  // A message is shown only beside a failed or cancelled job, even if the job carries one in
  // another state.
  const reason = status === 'error' || status === 'cancelled' ? errorMessage : '';
  return (
    <Row
      poster={
        <ProjectPoster
          clip={project && firstClipOf(project)}
          sign={status === 'done' ? 'play' : 'cloud'}
          ready={status === 'done'}
          progress={isUnderWay && progress ? progress / 100 : undefined}
        />
      }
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

/**
 * A draft says just that, whatever clips it holds. Otherwise three clips and a song at /a/b.mp3
 * give the clip count, then the song's name as baseName cuts it from the path.
 */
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
  // Only a full movie is summed up from its chapters; for the other kinds the details come from
  // the project's own fields. Without jobs the summary goes by what the project saved.
  const summary = project.type === 'zaze' ? fullMovieStatusSummary(project, jobs) : null;
  // A project saved as a draft stays one on its row, even when each of its chapters is done.
  const ready = summary?.label === 'Ready' && project.status !== 'draft';
  return (
    <Row
      poster={
        <ProjectPoster
          clip={firstClipOf(project)}
          sign={ready || project.outputPath ? 'play' : 'dot'}
          ready={ready}
        />
      }
      name={project.name}
      meta={summary && project.status !== 'draft' ? summary.text : detailsOf(project)}
      time={time}
    />
  );
};

/** What is saved on this computer and what the service works on, the newest first. */
export const ProjectsView = () => {
  const { projects, jobs, projectsLoaded, jobsLoaded } = useProjectsAndJobs();
  const [shown, show] = useState<ProductKind>('highlights');
  // Both sources have to be in before counts, rows or the empty state appear; with just one, a
  // film could look missing or be listed in the wrong form.
  const isLoading = !projectsLoaded || !jobsLoaded;

  const { cloudRows, localRows, movieJobs } = buildProjectRows(projects, jobs);
  const rowsOf: Record<ProductKind, ProjectsListRow[]> = { highlights: [], zaze: [], reel: [] };
  // The merged list is already sorted, and dealing it out in order keeps each tab sorted too.
  for (const row of mergeProjectRowsByTime(localRows, cloudRows)) {
    // A job's kind may depend on the saved projects, so the full list goes along, not just those
    // that have a local row.
    const kind =
      row.kind === 'cloud' ? jobProductKind(row.project, projects) : localProjectKind(row.project);
    rowsOf[kind].push(row);
  }
  const rows = rowsOf[shown];
  const label = tabs.find(({ id }) => id === shown)?.label;
  // Built from all projects, since one that a cloud row stands for is no longer among the local
  // rows; the cloud row still takes its poster clip from it. Projects without a job share the key
  // undefined, which no job id matches.
  const projectOfJob = new Map(projects.map((project) => [project.cloudJobId, project]));

  return (
    <section className="projects-view">
      <h1 className="ui-title">Projects</h1>
      <Tabs
        label="Products"
        tabs={tabs.map(({ id, label }) => {
          // A tab shows no number while loading, and none instead of a 0.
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
        <ul className="projects-rows">
          {rows.map((row) =>
            row.kind === 'cloud' ? (
              <CloudJobRow
                key={row.project.jobId}
                job={row.project}
                project={projectOfJob.get(row.project.jobId)}
                time={row.time}
              />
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
