/*
 * Shows a run's state as a dot, a word and, while there is an activity, its percentage and bar,
 * with an error card beneath when needed.
 */
import './status.css';
import { ErrorCard } from '../../kit/error-card.tsx';
import type { RunStatus } from '../../projects/runs/run-status.ts';
import { type Activity, ActivityBar, percentText } from './activity.tsx';
import { StatusDot, statusWord } from './system-status.tsx';

interface Props {
  status: RunStatus;
  /**
   * Null or left out, the line falls back to the word for the status and draws neither percentage
   * nor bar.
   */
  activity?: Activity | null;
  error?: string;
}

/** The status column in one line, for screens that need the window's width: left of the account. */
export const StatusLine = ({ status, activity, error }: Props) => (
  <div className="status-line" title={statusWord(status)} data-tovix-sidebar-summary="">
    <div role="status" data-tovix-activity="">
      <StatusDot status={status} />
      {activity?.word ?? statusWord(status)}
      {activity && ` ${percentText(activity)}`}
      {activity && <ActivityBar {...activity} />}
    </div>
    {error && (
      <div className="status-error">
        <ErrorCard title="Error">{error}</ErrorCard>
      </div>
    )}
  </div>
);
