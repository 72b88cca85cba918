import { type MouseEvent, type ReactNode, useCallback, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { deleteJob, downloadJob } from '../../projects/jobs/job-actions.ts';
import { createDownloads, type DownloadPhase, IDLE } from '../../projects/results/downloads.ts';
import { revealInFolder } from '../../projects/results/reveal.ts';
import { WatchPlayerModal } from '../../projects/results/watch-player.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';

/** What a list offers for each film of the service. */
export interface CloudFilmActions {
  onSave: (job: CloudJob) => void;
  onWatch: (job: CloudJob) => void;
  /** Asks first. */
  onDelete: (job: CloudJob) => void;
}

interface CloudFilms {
  actions: CloudFilmActions;
  downloadOf(job: CloudJob): DownloadPhase;
  /** Where a film is watched, and where its deletion is confirmed. */
  windows: ReactNode;
}

const auditOf = (event: MouseEvent | undefined): AuditInfo => ({
  origin: 'delete_confirmation_button',
  eventTrusted: event?.isTrusted === true,
  reasonCode: 'customer_confirmed_delete',
});

interface Options {
  /** Ceremonies are rendered from the user's own files, where these are at hand. */
  fromOriginals?: boolean;
  /** The service notes how a deletion came about. */
  audited?: boolean;
}

export const useCloudFilms = ({ fromOriginals, audited }: Options): CloudFilms => {
  const [watched, onWatch] = useState<CloudJob | null>(null);
  const [doomed, onDelete] = useState<CloudJob | null>(null);
  const [downloads] = useState(createDownloads);
  const phases = useStore(downloads.state);
  useEffect(() => (fromOriginals ? downloads.follow() : undefined), [downloads, fromOriginals]);
  const onSave = useCallback(
    (job: CloudJob) =>
      void (fromOriginals
        ? downloads.save(job)
        : downloads.take(job.jobId, () => downloadJob(job))),
    [downloads, fromOriginals],
  );
  return {
    actions: { onSave, onWatch, onDelete },
    downloadOf: ({ jobId }) => phases[jobId] ?? IDLE,
    windows: (
      <>
        <ConfirmDialog
          open={doomed !== null}
          danger
          title="Delete project?"
          message={`"${doomed?.name || 'Untitled'}" will be removed permanently, including its files on the cloud.`}
          confirmLabel="Delete"
          onCancel={() => onDelete(null)}
          onConfirm={(event) => {
            onDelete(null);
            if (!doomed) return;
            void deleteJob(doomed.jobId, audited ? auditOf(event) : undefined);
          }}
        />
        {watched?.resultUrl && (
          <WatchPlayerModal
            url={watched.resultUrl}
            title={watched.name}
            jobId={watched.jobId}
            downloadPhase={phases[watched.jobId]}
            onDownload={() => onSave(watched)}
            onRevealSaved={revealInFolder}
            onClose={() => onWatch(null)}
          />
        )}
      </>
    ),
  };
};
