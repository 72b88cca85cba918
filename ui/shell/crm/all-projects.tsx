/*
 * Draws the table of cloud jobs followed by the saved projects that have no job row, and starts a
 * new film from its header. Jobs are sorted, and both lists pass through useFirstRows before they
 * are drawn, while the lookup of jobs by project is built from the full lists. Each job row is
 * matched back to its saved project, and the notes of both kinds of row go through the same book.
 * Downloads, row actions and the player come from one useCloudFilms call, so the rows share them.
 */
import './all-projects.css';
import { CirclePlus } from 'lucide-react';
import { useMemo } from 'react';
import { Button } from '../../kit/controls.tsx';
import { ErrorBoundary } from '../../kit/error-boundary.tsx';
import { moveRowsInUse } from '../../kit/moving-rows.ts';
import { useMoreToComeHint } from '../../projects/jobs/projects-and-jobs.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { useOpenFilm } from '../open-film.ts';
import { showProduct } from '../product.ts';
import { useCloudFilms } from '../projects/cloud-films.tsx';
import { buildProjectRows } from '../projects-list/rows.ts';
import { projectOfFilm } from '../projects-list/what-goes.ts';
import type { SavedProject } from './couple.ts';
import { CrmEmptyState } from './crm-empty-state.tsx';
import type { CrmBook } from './crm-records.ts';
import { useFirstRows } from './first-rows.ts';
import { sortJobs } from './model/job-order.ts';
import { JobRow, SavedProjectRow } from './project-rows.tsx';

/**
 * Switches to the highlights product first, then asks its open flow. During an upload it only
 * opens the question and leaves the start to the answer; without a flow, switching the product is
 * all that happens.
 */
const startNewFilm = (): void => {
  showProduct('highlights');
  const { flow } = useOpenFilm.getState();
  // An upload ends only when its user agrees.
  if (flow?.run.isSending()) flow.newProjectQuestion.setState({ open: true });
  else void flow?.projects.startNew();
};

interface Props {
  jobs: readonly CloudJob[];
  /** Those that have no row through a job. */
  projects: readonly SavedProject[];
  /**
   * The list in which a job's own project is looked up. The projects above would not do, as they
   * leave out those that are shown through a job.
   */
  saved: SavedProject[];
  book: CrmBook;
}

/** Every wedding that was cut, with a note for each. */
export const AllProjects = ({ jobs, projects, saved, book }: Props) => {
  const cloudFilms = useCloudFilms();
  const moreToCome = useMoreToComeHint();
  // The sorting is kept until the jobs change, so that a render for another reason does not sort
  // again or hand a new array to useFirstRows.
  const jobRows = useFirstRows(useMemo(() => sortJobs(jobs), [jobs]));
  const projectRows = useFirstRows(projects);
  // Copies are passed because the props are read-only arrays and buildProjectRows takes mutable
  // ones. Its movieJobs map gives a saved project's row the jobs that belong to it; a project
  // without an entry gets undefined.
  const { movieJobs } = useMemo(() => buildProjectRows([...projects], [...jobs]), [projects, jobs]);
  return (
    <>
      <header>
        <h2>Projects</h2>
        {jobs.length + projects.length > 0 && moreToCome && <p role="status">{moreToCome}</p>}
        <Button kind="quiet" size="small" onClick={startNewFilm}>
          <CirclePlus aria-hidden="true" />
          New project
        </Button>
      </header>
      {jobs.length + projects.length === 0 ? (
        <CrmEmptyState
          text="No projects yet"
          hint="Import clips and they will be saved automatically"
        />
      ) : (
        <div className="crm-scroll">
          <table className="crm-projects">
            <thead>
              <tr>
                <th>Project</th>
                <th>Date</th>
                <th>Details</th>
                <th>Status</th>
                <th aria-label="Actions" />
              </tr>
            </thead>
            <tbody ref={moveRowsInUse}>
              {jobRows.map((job) => (
                <JobRow
                  key={job.jobId}
                  job={job}
                  project={projectOfFilm(saved, job)}
                  book={book}
                  download={cloudFilms.downloadOf(job)}
                  {...cloudFilms.actions}
                />
              ))}
              {jobs.length > 0 && projects.length > 0 && (
                <tr className="crm-divider">
                  <th colSpan={5}>Saved locally</th>
                </tr>
              )}
              {projectRows.map((project) => (
                <ErrorBoundary key={project.id} fallback={null}>
                  <SavedProjectRow project={project} jobs={movieJobs.get(project.id)} book={book} />
                </ErrorBoundary>
              ))}
            </tbody>
          </table>
        </div>
      )}
      {cloudFilms.player}
    </>
  );
};
