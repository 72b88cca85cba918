import './modal.css';
import { type ReactNode, useEffect, useEffectEvent } from 'react';

/** The second half of a double-click on an answer would press what lay below the question. */
const keepFromBelow = (): void => {
  const guard = new AbortController();
  const hear = (event: MouseEvent) => {
    if (event.detail < 2) return guard.abort();
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ['click', 'dblclick'] as const)
    window.addEventListener(type, hear, { capture: true, signal: guard.signal });
};

/** Open as long as it is drawn; the focus then returns to where it was. */
const showModal = (dialog: HTMLDialogElement | null): (() => void) => {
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
