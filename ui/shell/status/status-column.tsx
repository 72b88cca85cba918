/*
 * Lays out a run's state as a column of titled blocks: status, an error if there is one, then
 * activity with its percentage and bar. The caller passes in a finished status and activity, and
 * its children follow below the summary element.
 */
import './status.css';
import type { ComponentProps, ReactNode } from 'react';
import type { RunStatus } from '../../projects/runs/run-status.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { type Activity, ActivityBar, percentText } from './activity.tsx';
import { SystemStatus } from './system-status.tsx';

/** One matter of the column under its heading. */
export const StatusBlock = ({ title, children, ...rest }: ComponentProps<'section'>) => (
  <section {...rest}>
    <h2>{title}</h2>
    {children}
  </section>
);

interface Props {
  status: RunStatus;
  /**
   * Its word and percentage sit in an element with the status role, so screen readers can announce
   * them as they change.
   */
  activity: Activity;
  /**
   * The alert block appears only if sanitizeErrorMessage leaves some text of this.
   */
  error?: string;
  /** Further blocks, such as the last film. */
  children?: ReactNode;
}

/** At the window's right edge: how the run on screen is getting on. */
export const StatusColumn = ({ status, activity, error = '', children }: Props) => (
  <aside className="status-column" aria-label="Status">
    <div data-tovix-sidebar-summary="">
      <StatusBlock title="Status">
        <SystemStatus status={status} />
      </StatusBlock>
      {sanitizeErrorMessage(error) && (
        <StatusBlock title="Error" role="alert">
          <p className="status-column-error">{sanitizeErrorMessage(error)}</p>
        </StatusBlock>
      )}
      <StatusBlock title="Activity" data-tovix-activity="">
        <p role="status">
          <span>{activity.word}</span>
          <span className="tabular">{percentText(activity)}</span>
        </p>
        <ActivityBar {...activity} />
      </StatusBlock>
    </div>
    {children}
  </aside>
);
