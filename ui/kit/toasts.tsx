import { createContext, type ReactNode, use, useEffect } from 'react';
import { create } from 'zustand';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';

export type ToastType = 'info' | 'success' | 'error';

export interface ToastAction {
  label: string;
  onClick?: () => void;
}

export interface Toast {
  id: number;
  message: ReactNode;
  type: ToastType;
  action: ToastAction | null;
}

export interface NewToast {
  message: ReactNode;
  type?: ToastType;
  action?: ToastAction | null;
  /** Infinity: until it is closed. */
  durationMs?: number;
  /** Shown as it comes: it may name files, in any script. */
  isPlain?: boolean;
}

export interface ToastApi {
  add: (toast: NewToast) => number | undefined;
  dismiss: (id: number) => void;
  readonly toasts?: Toast[];
}

const LIFETIME = 3500;
const LIFETIME_WITH_ACTION = 8000;
/** For the only way back to what took hours to make: whoever looks up from the film has it still. */
export const WAY_BACK_MS = 30_000;
const SAVE_ERROR_LIFETIME = 20_000;
const SAVE_ERROR_PAUSE = 10_000;

/** The notices on screen, the oldest first. */
export const useToastList = create<Toast[]>(() => []);

export const dismissToast = (id: number): void => {
  if (useToastList.getState().some((toast) => toast.id === id))
    useToastList.setState((toasts) => toasts.filter((toast) => toast.id !== id), true);
};

/** For stores and other code outside components; screens take `useToasts`. */
export const addToast = ({
  message,
  type = 'info',
  action = null,
  durationMs,
  isPlain = false,
}: NewToast) => {
  const id = Date.now() + Math.random();
  const toast = { id, message: isPlain ? message : sanitizeErrorMessage(message), type, action };
  // What fails again for the same reason is told once, for as long as the last time asks.
  const isSame = (known: Toast) =>
    !action && !known.action && known.type === type && known.message === toast.message;
  useToastList.setState((toasts) => [...toasts.filter((known) => !isSame(known)), toast], true);
  const lifetime = durationMs ?? (action ? LIFETIME_WITH_ACTION : LIFETIME);
  if (lifetime !== Infinity) setTimeout(dismissToast, lifetime, id);
  return id;
};

const pageToasts: ToastApi = {
  add: addToast,
  dismiss: dismissToast,
  get toasts() {
    return useToastList.getState();
  },
};

const silentToasts: ToastApi = { add: () => undefined, dismiss: () => {} };

const ToastContext = createContext(silentToasts);

export const useToasts = (): ToastApi => use(ToastContext);

/** A full disk fails every save: one notice is enough for a while. */
const tellSaveErrors = () => {
  let told = Number.NEGATIVE_INFINITY;
  const tell = () => {
    const now = performance.now();
    if (now - told < SAVE_ERROR_PAUSE) return;
    told = now;
    addToast({
      message: 'The project could not be saved. Check your disk space before closing Tovix.',
      type: 'error',
      durationMs: SAVE_ERROR_LIFETIME,
    });
  };
  window.addEventListener('tovix-project-save-error', tell);
  return () => window.removeEventListener('tovix-project-save-error', tell);
};

export const ToastProvider = ({ children }: { children: ReactNode }) => {
  useEffect(tellSaveErrors, []);
  return <ToastContext value={pageToasts}>{children}</ToastContext>;
};
