/*
 * Turns a download's phase into one button or a percentage: save, progress, show in the folder, or
 * try again. It keeps no state; the caller passes the phase in and acts on onSave and onReveal.
 */
import { Check, Download, RotateCw } from 'lucide-react';
import { IconButton, Spinner } from '../../kit/controls.tsx';
import { fileManager } from '../../shared/file-manager.ts';
import type { DownloadPhase } from './downloads.ts';
import { RenderPercent } from './render-percent.tsx';
import type { Shown } from './reveal.ts';

interface Props {
  /** Of a film that is not saved yet. */
  label: string;
  download: DownloadPhase;
  onSave: () => void;
  onReveal: (film?: Shown) => void;
}

/** Saves a film of the service, and says how far that is. */
export const SaveFilmButton = ({ label, download, onSave, onReveal }: Props) => {
  const { phase, pct, film, error } = download;
  // Tested against undefined because 0 is a real percentage; a saving phase without one gets the
  // disabled spinner below.
  if (phase === 'saving' && pct !== undefined) return <RenderPercent pct={pct} />;
  if (phase === 'saving')
    return (
      <IconButton label="Saving…" disabled>
        <Spinner />
      </IconButton>
    );
  if (phase === 'saved')
    return (
      <IconButton
        label={`Saved — click to show in ${fileManager()}`}
        onClick={() => onReveal(film)}
      >
        <Check aria-hidden="true" />
      </IconButton>
    );
  // A failed download stays clickable and calls the same onSave; its error text, where there is
  // one, becomes the label.
  const hasFailed = phase === 'error';
  return (
    <IconButton label={hasFailed ? error || 'Retry download' : label} onClick={onSave}>
      {hasFailed ? (
        <RotateCw color="var(--bad)" aria-hidden="true" />
      ) : (
        <Download aria-hidden="true" />
      )}
    </IconButton>
  );
};
