/*
 * Shows one control for each phase of a download, returning at the first phase that matches.
 * Without a match it offers the download itself, so that is also what an untouched film gets. The
 * same `onSave` serves the first try and a retry after an error, and a saved film is shown in its
 * folder instead.
 */
import { Check, Download, RotateCw } from 'lucide-react';
import { Button, Spinner } from '../../kit/controls.tsx';
import type { DownloadPhase } from '../../projects/results/downloads.ts';
import { RenderPercent } from '../../projects/results/render-percent.tsx';
import { revealInFolder } from '../../projects/results/reveal.ts';
import { fileManager } from '../../shared/file-manager.ts';

interface Props {
  download: DownloadPhase;
  onSave: () => void;
}

/** Saves a finished film, and says how far that is. */
export const DownloadButton = ({ download, onSave }: Props) => {
  const { phase, pct, film, error } = download;
  // Has to come before the plain `saving` case, which would otherwise hide the percentage. A `pct`
  // of 0 counts as known; only undefined falls through to the spinner.
  if (phase === 'saving' && pct !== undefined) return <RenderPercent pct={pct} />;
  if (phase === 'saving')
    return (
      <Button size="small" disabled title="Saving…">
        <Spinner />
        <span>Saving…</span>
      </Button>
    );
  if (phase === 'saved')
    return (
      <Button
        size="small"
        title={`Saved — click to show in ${fileManager()}`}
        aria-label="Saved"
        onClick={() => revealInFolder(film)}
      >
        <Check aria-hidden="true" />
      </Button>
    );
  if (phase === 'error')
    return (
      <Button
        kind="danger"
        size="small"
        title={error || 'Retry download'}
        aria-label="Retry download"
        onClick={onSave}
      >
        <RotateCw aria-hidden="true" />
      </Button>
    );
  return (
    <Button size="small" title="Download mp4" onClick={onSave}>
      <Download aria-hidden="true" />
      <span>Download mp4</span>
    </Button>
  );
};
