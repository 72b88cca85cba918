/*
 * Gives a list of cloud films what it needs to save and watch them: the two actions, the download
 * phase of each film and the player. One download store is kept per mounted list, and its state is
 * keyed by job id, so a row and the open player show the same phase. The player exists only while
 * a watched job has a result URL.
 */
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import {
  createDownloads,
  type DownloadPhase,
  IDLE,
  saveJobFilm,
} from '../../projects/results/downloads.ts';
import { revealInFolder } from '../../projects/results/reveal.ts';
import { WatchPlayerModal } from '../../projects/results/watch-player.tsx';
import type { CloudJob } from '../../service/jobs.ts';

/** What a list offers for each film of the service. */
export interface CloudFilmActions {
  onSave: (job: CloudJob) => void;
  onWatch: (job: CloudJob) => void;
}

interface CloudFilms {
  actions: CloudFilmActions;
  downloadOf(job: CloudJob): DownloadPhase;
  /** Where a film is watched. */
  player: ReactNode;
}

interface Options {
  /** Ceremonies are rendered from the user's own files, where these are at hand. */
  fromOriginals?: boolean;
}

export const useCloudFilms = ({ fromOriginals }: Options = {}): CloudFilms => {
  const [watched, onWatch] = useState<CloudJob | null>(null);
  // Passed uncalled, so that React creates the store once and keeps it between renders.
  const [downloads] = useState(createDownloads);
  const phases = useStore(downloads.state);
  useEffect(() => downloads.show(), [downloads]);
  // Following is only for films made from the user's own files; what follow() returns becomes the
  // effect's cleanup.
  useEffect(() => (fromOriginals ? downloads.follow() : undefined), [downloads, fromOriginals]);
  const onSave = useCallback(
    (job: CloudJob) =>
      void (fromOriginals
        ? downloads.save(job)
        : downloads.take({ key: job.jobId, name: job.name }, () => saveJobFilm(job))),
    [downloads, fromOriginals],
  );
  return {
    actions: { onSave, onWatch },
    // A film that has no entry in the store yet counts as idle.
    downloadOf: ({ jobId }) => phases[jobId] ?? IDLE,
    player: watched?.resultUrl && (
      <WatchPlayerModal
        url={watched.resultUrl}
        title={watched.name}
        jobId={watched.jobId}
        downloadPhase={phases[watched.jobId]}
        onDownload={() => onSave(watched)}
        onRevealSaved={revealInFolder}
        onClose={() => onWatch(null)}
      />
    ),
  };
};
