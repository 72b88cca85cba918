import type { MouseEvent } from 'react';
import { cancelJob } from '../../projects/jobs/job-actions.ts';
import { CancelButton } from '../../projects/runs/cancel-button.tsx';
import type { AuditInfo } from '../../service/request.ts';

interface Props {
  jobId: string;
  /** The service notes how it came about. */
  audited?: boolean;
}

const auditOf = ({ isTrusted }: MouseEvent): AuditInfo => ({
  origin: 'projects_cancel_button',
  eventTrusted: isTrusted,
  reasonCode: 'customer_clicked_cancel',
});

/** For a job whose footage is still on its way. */
export const CancelJobButton = ({ jobId, audited }: Props) => (
  <CancelButton
    title="Cancel job"
    onCancel={(click) => cancelJob(jobId, audited ? auditOf(click) : undefined)}
  />
);
