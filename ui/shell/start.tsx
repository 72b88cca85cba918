import { createRoot } from 'react-dom/client';
import { RootErrorBoundary } from '../kit/error-boundary.tsx';
import { ToastStack } from '../kit/toast-stack.tsx';
import { ToastProvider } from '../kit/toasts.tsx';
import { installCrashReporter, sendUsageEvent } from '../service/usage-events.ts';
import { safeLocalStorage } from '../shared/safe-local-storage.ts';
import { App } from './app.tsx';

const applyTheme = (): void => {
  const { dataset } = document.documentElement;
  if (safeLocalStorage?.getItem('tovix-theme') === 'light') dataset.theme = 'light';
  else delete dataset.theme;
};

/** A file dropped beside a drop zone must not take the window to itself. */
const guardDrops = (): void => {
  for (const event of ['dragover', 'drop'])
    document.addEventListener(event, (dropped) => dropped.preventDefault(), { capture: true });
};

/** Whoever closes the window while typing has left the field, too: before all that is saved at the end. */
const leaveLastField = (): void => {
  const leave = () => (document.activeElement as HTMLElement | null)?.blur();
  window.addEventListener('beforeunload', leave, { capture: true });
};

export const startRenderer = (): void => {
  applyTheme();
  installCrashReporter();
  sendUsageEvent('app_opened');
  guardDrops();
  leaveLastField();
  createRoot(document.getElementById('root') as HTMLElement).render(
    <ToastProvider>
      <RootErrorBoundary>
        <App />
      </RootErrorBoundary>
      <ToastStack />
    </ToastProvider>,
  );
};
