import { type MouseEvent, useState } from 'react';
import { Button } from '../../kit/controls.tsx';
import { cancelJob } from '../../projects/jobs/job-actions.ts';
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
export const CancelJobButton = ({ jobId, audited }: Props) => {
  const [isCancelling, setCancelling] = useState(false);
  const cancel = async (click: MouseEvent) => {
    setCancelling(true);
    await cancelJob(jobId, audited ? auditOf(click) : undefined);
    setCancelling(false);
  };
  return (
    <Button size="small" title="Cancel job" disabled={isCancelling} onClick={cancel}>
      {isCancelling ? 'Cancelling…' : 'Cancel'}
    </Button>
  );
};
