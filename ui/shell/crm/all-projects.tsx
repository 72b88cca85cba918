import './all-projects.css';
import { CirclePlus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { Button } from '../../kit/controls.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { useOpenFilm } from '../open-film.ts';
import { showProduct } from '../product.ts';
import { createDownloads, IDLE } from '../projects/downloads.ts';
import { deleteJob } from '../projects/job-actions.ts';
import { revealInFolder } from '../projects-list/reveal.ts';
import { WatchPlayerModal } from '../results/watch-player.tsx';
import type { SavedProject } from './couple.ts';
import type { CrmBook } from './crm-records.ts';
import { useFirstRows } from './first-rows.ts';
import { sortJobs } from './model/job-order.ts';
import { JobRow, SavedProjectRow } from './project-rows.tsx';

const startNewFilm = (): void => {
  showProduct('veloran');
  useOpenFilm.getState().flow?.projects.startNewProject();
};

interface Props {
  jobs: readonly CloudJob[];
  projects: readonly SavedProject[];
  book: CrmBook;
}

/** Every wedding that was cut, with a note for each. */
export const AllProjects = ({ jobs, projects, book }: Props) => {
  const [watched, watch] = useState<CloudJob | null>(null);
  const [doomed, doom] = useState<CloudJob | null>(null);
  const [downloads] = useState(createDownloads);
  const phases = useStore(downloads.state);
  useEffect(() => downloads.follow(), [downloads]);
  const jobRows = useFirstRows(useMemo(() => sortJobs(jobs), [jobs]));
  const projectRows = useFirstRows(projects);
  const save = (job: CloudJob) => void downloads.save(job);
  return (
    <>
      <header>
        <h2>Projects</h2>
        <Button kind="quiet" size="small" onClick={startNewFilm}>
          <CirclePlus aria-hidden="true" />
          New project
        </Button>
      </header>
      {jobs.length + projects.length === 0 ? (
        <EmptyState title="No projects yet">
          Import clips and they will be saved automatically
        </EmptyState>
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
            <tbody>
              {jobRows.map((job) => (
                <JobRow
                  key={job.jobId}
                  job={job}
                  book={book}
                  download={phases[job.jobId] ?? IDLE}
                  onSave={save}
                  onWatch={watch}
                  onDelete={doom}
                />
              ))}
              {jobs.length > 0 && projects.length > 0 && (
                <tr className="crm-divider">
                  <th colSpan={5}>Saved locally</th>
                </tr>
              )}
              {projectRows.map((project) => (
                <SavedProjectRow key={project.id} project={project} book={book} />
              ))}
            </tbody>
          </table>
        </div>
      )}
      <ConfirmDialog
        open={doomed !== null}
        danger
        title="Delete project?"
        message={`"${doomed?.name || 'Untitled'}" will be removed permanently, including its files on the cloud.`}
        confirmLabel="Delete"
        onCancel={() => doom(null)}
        onConfirm={(event) => {
          doom(null);
          if (!doomed) return;
          void deleteJob(doomed.jobId, {
            origin: 'delete_confirmation_button',
            eventTrusted: event?.isTrusted === true,
            reasonCode: 'customer_confirmed_delete',
          });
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
    </>
  );
};
