/*
 * Draws one cloud job as a row of the projects list, letting the job's status decide what a click,
 * the menu and the side button do. Two questions drive it: has the job ended, and can one go back
 * into it? The first picks the wording and the button (download, cancel or try again), the second
 * whether a click reopens the job or plays its result. Saving and watching leave through handlers
 * in the props; resuming, renaming, removing and retrying call their own functions.
 */
import type { SourceFile } from '../../../common/media/source.ts';
import { Button } from '../../kit/controls.tsx';
import type { MenuItem } from '../../kit/menu.tsx';
import { isReelJob } from '../../projects/jobs/job-kinds.ts';
import type { DownloadPhase } from '../../projects/results/downloads.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { resumeJob } from '../opening/resume-job.ts';
import { tryAgain } from '../opening/try-again.ts';
import { cloudJobStatusColor, cloudJobStatusText } from '../projects-list/job-status.ts';
import { CancelJobButton } from './cancel-job-button.tsx';
import type { CloudFilmActions } from './cloud-films.tsx';
import { DownloadButton } from './download-button.tsx';
import { renameFilmOfJob } from './project-actions.ts';
import { ProjectPoster } from './project-poster.tsx';
import { ProjectRow } from './project-row.tsx';
import { removeWedding } from './removal.ts';

interface Props extends CloudFilmActions {
  job: CloudJob;
  /** As it is shown, which may differ from the stored name. */
  name: string;
  isHighlights: boolean;
  /** Where what it was made of is on this computer. */
  projectId?: string;
  clip?: SourceFile;
  time: number;
  download: DownloadPhase;
}

export const CloudJobRow = (props: Props) => {
  const { job, name, isHighlights, projectId, clip, time, download, onSave, onWatch } = props;
  // `progress` counts to 100 and the poster takes 0 to 1, so 40 is handed on as 0.4. A progress of
  // 0 draws no bar.
  const { jobId, status, progress, resultUrl, uploadsComplete } = job;
  const isDone = status === 'done';
  const hasFailed = status === 'error' || status === 'cancelled';
  // Highlights can be reopened unless they failed. Other jobs need a saved project, or must be
  // done and not a reel: a failed film with a `projectId` is resumable, a finished reel without
  // one is not.
  const isResumable = isHighlights ? !hasFailed : (isDone && !isReelJob(job)) || Boolean(projectId);
  const reason = job.errorMessage ? sanitizeErrorMessage(job.errorMessage) : '';

  const open = () => void resumeJob(job);
  const watch = isDone && resultUrl ? () => onWatch(job) : undefined;
  // Anything finished other than highlights plays on a click, and its project is reached through
  // the menu alone.
  const opens = isResumable && (isHighlights || !isDone);
  const isOver = isDone || hasFailed;
  const openTitle = isOver ? 'Open project' : 'Return to progress';
  // Stays undefined when the row can neither be opened nor watched; `onOpen` is then undefined
  // too.
  const title = opens ? openTitle : watch && 'Click to watch';

  const menu: MenuItem[] = [
    {
      label: 'Delete permanently',
      danger: true,
      onSelect: () => void removeWedding({ name, job }),
    },
  ];
  if (isResumable)
    menu.unshift({ label: isOver ? 'Edit project' : 'View progress', onSelect: open });

  return (
    <ProjectRow
      poster={
        <ProjectPoster
          clip={clip}
          sign={isDone ? 'play' : 'cloud'}
          ready={isDone}
          progress={!isDone && !hasFailed && progress ? progress / 100 : undefined}
        />
      }
      name={name}
      meta={
        <>
          <i style={{ background: cloudJobStatusColor(status) }} />
          {cloudJobStatusText(job)}
          {hasFailed && reason && ` · ${reason}`}
        </>
      }
      metaTitle={reason || undefined}
      title={reason || title}
      time={time}
      onOpen={opens ? open : watch}
      onRename={(name) => void renameFilmOfJob(jobId, name)}
      menu={menu}
      action={
        <>
          {isDone && resultUrl && <DownloadButton download={download} onSave={() => onSave(job)} />}
          {!isDone && !hasFailed && !uploadsComplete && <CancelJobButton jobId={jobId} />}
          {hasFailed && projectId && (
            <Button size="small" onClick={() => void tryAgain(projectId, job)}>
              Try again
            </Button>
          )}
        </>
      }
    />
  );
};
