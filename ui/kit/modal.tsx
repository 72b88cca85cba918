import './modal.css';
import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { keepFromBelow } from './keep-from-below.ts';
import { closePopover } from './popover.tsx';

/** Open as long as it is drawn; the focus then returns to where it was. */
const showModal = (dialog: HTMLDialogElement | null): (() => void) => {
  // A panel it was asked from would close with it, and its button not take the focus back.
  if (document.activeElement) closePopover(document.activeElement);
  dialog?.showModal();
  return () => {
    dialog?.close();
    keepFromBelow();
  };
};

interface Props {
  label?: string;
  /** Hears every key of the window, before anything else does; without it Escape is a press outside. */
  onKey?: (event: KeyboardEvent) => void;
  onPressOutside: () => void;
  children: ReactNode;
}

/** Covers the window, above everything else in it, while its content waits for an answer. */
export const Modal = ({ label, onKey, onPressOutside, children }: Props) => {
  const leave = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    onPressOutside();
  };
  const press = useEffectEvent(onKey ?? leave);
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listener, { capture: true });
    return () => window.removeEventListener('keydown', listener, { capture: true });
  }, []);
  return (
    <dialog
      ref={showModal}
      className="modal"
      aria-modal="true"
      aria-label={label}
      // The browser closed it by itself.
      onClose={onPressOutside}
      onMouseDown={({ target, currentTarget, detail }) => {
        // The second half of a double-click on what opened it is no answer.
        if (target === currentTarget && detail < 2) onPressOutside();
      }}
    >
      {children}
    </dialog>
  );
};
