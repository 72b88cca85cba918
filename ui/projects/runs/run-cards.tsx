/*
 * Draws the cards that tell how a running film gets on: one with stage, progress and times, and
 * one for the time after the upload that can unfold into the first. The caller passes in the
 * stage, the numbers and the cancel action, and the cards pass them down unchanged. The only state
 * kept here is whether the progress is unfolded.
 */
import './run-cards.css';
import { Check } from 'lucide-react';
import { useState } from 'react';
import { Button, Progress } from '../../kit/controls.tsx';
import styles from '../../kit/loader.module.css';
import { isServiceHere } from '../../service/service-here.ts';
import { CancelButton } from './cancel-button.tsx';

/** In the middle of the window while a media-pool film is made. */

const STAGE_SUBTITLES: Record<string, string> = {
  Uploading: 'Keep Tovix open until the upload is complete.',
  Queued: 'Queued',
  Starting: 'Preparing',
  Scanning: 'Reviewing footage',
  Analyzing: 'Reviewing footage',
  Selecting: 'Reviewing footage',
  Rendering: 'Rendering',
  Complete: 'Rendering',
};

export const formatElapsed = (seconds: number | null | undefined): string | null => {
  // Written as a negated comparison so that NaN, which fails every comparison, gives null along
  // with negative numbers.
  if (typeof seconds !== 'number' || !(seconds >= 0)) return null;
  const minutes = Math.floor(seconds / 60);
  const rest = Math.floor(seconds % 60);
  // 125.7 gives "2m 05s" and 59 gives "59s". Hours are not split off: 3725 gives "62m 05s".
  return minutes > 0 ? `${minutes}m ${String(rest).padStart(2, '0')}s` : `${rest}s`;
};

interface RunProps {
  currentStage: string;
  /** 0 to 100. */
  progress?: number;
  /** A promise settles once the run is ended, or goes on. */
  onCancel?: (click: { isTrusted: boolean }) => unknown;
}

/**
 * Times are in seconds; one that is null or left out is not shown.
 */
interface ProcessingProps extends RunProps {
  elapsedSec?: number | null;
  etaSec?: number | null;
  /** In place of the stage's own. */
  subtitle?: string;
}

/**
 * The subtitle is the caller's, else the stage's, else "Secure transfer" for a stage the table
 * does not know.
 */
export const ProcessingCard = (props: ProcessingProps) => {
  const { currentStage, progress, elapsedSec, etaSec, onCancel, subtitle } = props;
  // Kept within 0 to 100, so 104 shows as 100%. Without a number there is no bar at all, while 0
  // draws an empty one.
  const percent = typeof progress === 'number' ? Math.min(100, Math.max(0, progress)) : undefined;
  // Parts without a value drop out before they are joined: 65 and 30 give "1m 05s elapsed · ~30s
  // left". An elapsed 0 still shows as "0s elapsed", but 0 seconds left is dropped.
  const times = [
    formatElapsed(elapsedSec) && `${formatElapsed(elapsedSec)} elapsed`,
    etaSec && etaSec > 0 && `~${formatElapsed(etaSec)} left`,
  ].filter(Boolean);
  return (
    <section className="run-card" role="status">
      <span className={styles.orbBox}>
        <i className={styles.orb} />
      </span>
      <h2 className="ui-title">
        {currentStage === 'Uploading' ? 'Uploading your footage' : 'AI is analyzing your footage'}
      </h2>
      <p>{subtitle ?? STAGE_SUBTITLES[currentStage] ?? 'Secure transfer'}</p>
      {percent !== undefined && (
        <>
          <Progress label={currentStage} value={percent / 100} />
          <p>{Math.round(percent)}%</p>
        </>
      )}
      {times.length > 0 && <p>{times.join(' · ')}</p>}
      {onCancel && <CancelButton onCancel={onCancel} />}
    </section>
  );
};

/** The upload is done: the film comes by mail, whether or not anybody watches. */
export const UploadCompleteCard = (run: RunProps) => {
  // Starts folded; hiding the progress changes only the view, and the run goes on.
  const [isOpen, open] = useState(false);
  if (isOpen)
    return (
      <div className="run-card-open">
        <ProcessingCard {...run} />
        <Button kind="quiet" size="small" onClick={() => open(false)}>
          Hide progress
        </Button>
      </div>
    );
  // The advice depends on where the service runs: when it is here, the app must stay open until
  // the film is ready.
  return (
    <section className="run-card" role="status">
      <Check aria-hidden="true" />
      <h2 className="ui-title">Upload complete</h2>
      <p>
        AI is analyzing your footage.{' '}
        {isServiceHere()
          ? 'Keep Tovix open until your film is ready.'
          : 'You can close Tovix now. We’ll email you when your film is ready.'}
      </p>
      <Button kind="quiet" size="small" onClick={() => open(true)}>
        Watch progress
      </Button>
    </section>
  );
};
