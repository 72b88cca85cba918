import type { MouseEvent } from 'react';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import type { AuditInfo } from '../../service/request.ts';
import { useRemovalQuestion } from './removal.ts';

/** The service notes how a deletion came about. */
const auditOf = (event: MouseEvent | undefined): AuditInfo => ({
  origin: 'delete_confirmation_button',
  eventTrusted: event?.isTrusted === true,
  reasonCode: 'customer_confirmed_delete',
});

/** Names what goes with a film before it goes. */
export const RemovalQuestion = () => {
  const question = useRemovalQuestion((state) => state.question);
  return (
    <ConfirmDialog
      open={question !== null}
      danger
      title="Delete project?"
      message={question?.message}
      confirmLabel="Delete"
      onCancel={() => question?.answer(false)}
      onConfirm={(event) => question?.answer(true, auditOf(event))}
    />
  );
};
