/*
 * Turns a run's status into the word and dot that the status column and the status line share.
 */
import type { RunStatus } from '../../projects/runs/run-status.ts';

const words: Record<RunStatus, string> = {
  idle: 'Ready',
  processing: 'Processing',
  done: 'Done',
  error: 'Error',
};

/**
 * The record has a word for each status of the type, so 'Idle' is for a value outside it.
 */
export const statusWord = (status: RunStatus): string => words[status] ?? 'Idle';

export const StatusDot = ({ status }: { status: RunStatus }) => (
  <i className="system-status-dot" data-status={status} />
);

export const SystemStatus = ({ status }: { status: RunStatus }) => (
  <p className="system-status">
    <StatusDot status={status} />
    {statusWord(status)}
  </p>
);
