/*
 * One icon button whose look and click follow the phase of a download: disabled while saving,
 * showing the file in its folder once saved, and starting the download otherwise.
 */
import { Check, Download, RotateCw } from 'lucide-react';
import { IconButton, Spinner } from '../../kit/controls.tsx';
import type { DownloadPhase } from '../projects/downloads.ts';
import { revealInFolder } from '../projects-list/reveal.ts';

interface Props {
  download: DownloadPhase;
  onSave: () => void;
}

/** Saves a job's film, and says how far that is. */
export const SaveButton = ({ download: { phase, path, error }, onSave }: Props) => {
  if (phase === 'saving')
    return (
      <IconButton label="Saving…" disabled>
        <Spinner />
      </IconButton>
    );
  if (phase === 'saved')
    return (
      <IconButton label="Saved — click to show in Finder" onClick={() => revealInFolder(path)}>
        <Check aria-hidden="true" />
      </IconButton>
    );
  // A download that failed and one not yet begun share the same click; the error becomes the
  // label, or “Retry download” where its text is empty.
  const hasFailed = phase === 'error';
  return (
    <IconButton label={hasFailed ? error || 'Retry download' : 'Download mp4'} onClick={onSave}>
      {hasFailed ? <RotateCw aria-hidden="true" /> : <Download aria-hidden="true" />}
    </IconButton>
  );
};
