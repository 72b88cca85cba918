/*
 * Shows a status by its label, under whatever the caller puts above it, and reports a click; the
 * next status is chosen outside.
 */
import type { ReactNode } from 'react';
import { CRM_STATUS_LABELS, type CrmStatus } from './model/records.ts';

interface Props {
  status: CrmStatus;
  onClick: () => void;
  /** Above the status. */
  children?: ReactNode;
}

export const StatusButton = ({ status, onClick, children }: Props) => (
  <button type="button" className="crm-cell" title="Click to change status" onClick={onClick}>
    {children}
    <span className="crm-status" data-status={status}>
      {CRM_STATUS_LABELS[status]}
    </span>
  </button>
);
