import './confirm-dialog.css';
import type { MouseEvent, ReactNode } from 'react';
import { Button } from './controls.tsx';
import { Modal } from './modal.tsx';

interface Props {
  title?: string;
  message?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  /** The click comes along; the Enter key brings none. */
  onConfirm: (event?: MouseEvent) => void;
  onCancel: () => void;
}

const OpenDialog = ({
  title,
  message,
  confirmLabel = 'Confirm',
  cancelLabel = 'Cancel',
  danger = false,
  onConfirm,
  onCancel,
}: Props) => {
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // The key that opened the question, still held, is no answer to it.
    if (event.repeat) return;
    if (event.key === 'Enter') onConfirm();
    else onCancel();
  };

  return (
    <Modal label={title} onKey={press} onPressOutside={onCancel}>
      <div className="ui-dialog confirm">
        {title && <h2>{title}</h2>}
        {message && <p>{message}</p>}
        <footer>
          <Button onClick={onCancel}>{cancelLabel}</Button>
          <Button className="confirm-yes" data-danger={danger} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </footer>
      </div>
    </Modal>
  );
};

/** Asks before something is destroyed. */
export const ConfirmDialog = ({ open, ...rest }: Props & { open: boolean }) =>
  open && <OpenDialog {...rest} />;
