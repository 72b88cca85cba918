/*
 * Shows the notices of the shared toast list, one row for each, in the order of the list. A row
 * takes its heading from the message or else from its type, and leaves by its action or its
 * Dismiss button, both through `dismissToast`. Timers play no part here, as the list's own code
 * runs them.
 */
import './toast-stack.css';
import { CircleCheck, CircleX, Info, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, IconButton } from './controls.tsx';
import { keepFromBelow } from './keep-from-below.ts';
import { dismissToast, type Toast, useToastList } from './toasts.tsx';

const icons = { info: Info, success: CircleCheck, error: CircleX };
const headings = { info: 'Info', success: 'Saved', error: 'Error' };

/** "HD render: not available yet" has its own heading; a colon in a quoted name makes none. */
const wordingOf = ({ message, type }: Toast): [heading: string, body: ReactNode] => {
  // The heading ends at the first colon, and the body may run over several lines. A message that
  // is not a string, or that begins with a colon, does not match and leaves both undefined.
  const [, heading, body] = (typeof message === 'string' && /^([^:“]+):(.*)$/s.exec(message)) || [];
  return heading ? [heading, body?.trim()] : [headings[type] ?? headings.info, message];
};

const ToastRow = ({ toast }: { toast: Toast }) => {
  const { id, type, action } = toast;
  const [heading, body] = wordingOf(toast);
  const Icon = icons[type] ?? icons.info;
  const act = () => {
    try {
      action?.onClick?.();
    } finally {
      // In `finally`, so that the notice goes even when the action throws.
      dismissToast(id);
      keepFromBelow();
    }
  };
  return (
    <div
      className="toast"
      role="status"
      data-type={type}
      title={typeof body === 'string' ? body : undefined}
    >
      <Icon className="toast-icon" aria-hidden="true" />
      <div className="toast-text">
        <h3>{heading}</h3>
        <p>{body}</p>
      </div>
      {action && (
        <Button className="toast-action" size="small" onClick={act}>
          {action.label}
        </Button>
      )}
      <IconButton label="Dismiss" size="small" onClick={() => dismissToast(id)}>
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
};

export const ToastStack = () => (
  <div className="toast-stack">
    {useToastList().map((toast) => (
      <ToastRow key={toast.id} toast={toast} />
    ))}
  </div>
);
