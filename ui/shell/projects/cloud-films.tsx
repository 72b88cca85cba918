import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { revealInFolder } from '../projects-list/reveal.ts';
import { WatchPlayerModal } from '../results/watch-player.tsx';
import { createDownloads, type DownloadPhase, IDLE } from './downloads.ts';
import { deleteJob } from './job-actions.ts';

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

export const useCloudFilms = (): CloudFilms => {
  const [watched, onWatch] = useState<CloudJob | null>(null);
  const [doomed, onDelete] = useState<CloudJob | null>(null);
  const [downloads] = useState(createDownloads);
  const phases = useStore(downloads.state);
  useEffect(() => downloads.follow(), [downloads]);
  const onSave = useCallback((job: CloudJob) => void downloads.save(job), [downloads]);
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
            onDownload={() => onSave(watched)}
            onRevealSaved={revealInFolder}
            onClose={() => onWatch(null)}
          />
        )}
      </>
    ),
  };
};
