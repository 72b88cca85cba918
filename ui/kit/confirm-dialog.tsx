import './confirm-dialog.css';
import { type MouseEvent, type ReactNode, useRef } from 'react';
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

/** Nothing is destroyed by a key that is pressed on a "Cancel" whose ring is seen. */
const isSeenOnCancel = ({ target }: KeyboardEvent): boolean =>
  target instanceof Element && target.matches('.confirm-no:focus-visible');

const OpenDialog = ({
  title,
  message,
  confirmLabel = 'Confirm',
  cancelLabel = 'Cancel',
  danger = false,
  onConfirm,
  onCancel,
}: Props) => {
  /** By Tab: whoever went to "Cancel" means that. */
  const hasWalked = useRef(false);
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Tab') hasWalked.current = true;
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // The key that opened the question, still held, is no answer to it.
    if (event.repeat) return;
    const isRefused = (danger || hasWalked.current) && isSeenOnCancel(event);
    if (event.key === 'Escape' || isRefused) onCancel();
    else onConfirm();
  };

  return (
    <Modal label={title} onKey={press} onPressOutside={onCancel}>
      <div className="ui-dialog confirm">
        {title && <h2>{title}</h2>}
        {message && <p>{message}</p>}
        <footer>
          <Button className="confirm-no" onClick={onCancel}>
            {cancelLabel}
          </Button>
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
