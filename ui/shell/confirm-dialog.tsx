/*
 * Asks a yes-or-no question in a modal dialog and reports the answer through onConfirm or
 * onCancel. It does not close itself: the owner has to set open to false in those callbacks. Enter
 * confirms, while Escape or a press on the dialog element outside its box cancels.
 */
import './confirm-dialog.css';
import { type MouseEvent, type ReactNode, useEffect, useEffectEvent } from 'react';
import { Button } from '../kit/controls.tsx';
import { showModal } from './modal.ts';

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
  // An effect event sees the callbacks of the latest render, so the listener can be added once and
  // still call the current ones.
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.preventDefault();
    // Together with capture on the window, this keeps the two keys from listeners further down, so
    // that one Escape does not also close what lies beneath.
    event.stopImmediatePropagation();
    // The key that opened the question, still held, is no answer to it.
    if (event.repeat) return;
    if (event.key === 'Enter') onConfirm();
    else onCancel();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listener, { capture: true });
    return () => window.removeEventListener('keydown', listener, { capture: true });
  }, []);

  return (
    <dialog
      ref={showModal}
      className="confirm"
      aria-modal="true"
      aria-label={title}
      onMouseDown={(event) => event.target === event.currentTarget && onCancel()}
    >
      <div className="ui-dialog confirm-box">
        {title && <h2>{title}</h2>}
        {message && <p>{message}</p>}
        <footer>
          <Button onClick={onCancel}>{cancelLabel}</Button>
          <Button className="confirm-yes" data-danger={danger} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </footer>
      </div>
    </dialog>
  );
};

/** Asks before something is destroyed. */
export const ConfirmDialog = ({ open, ...rest }: Props & { open: boolean }) =>
  open && <OpenDialog {...rest} />;
