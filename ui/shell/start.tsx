import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { safeLocalStorage } from '../media/safe-local-storage.ts';
import { App } from './app.tsx';
import { RootErrorBoundary } from './error-boundary.tsx';
import { ToastStack } from './toast-stack.tsx';
import { ToastProvider } from './toasts.tsx';
import { installCrashReporter, sendUsageEvent } from './usage-events.ts';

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

export const startRenderer = (): void => {
  applyTheme();
  installCrashReporter();
  sendUsageEvent('app_opened');
  guardDrops();
  createRoot(document.getElementById('root') as HTMLElement).render(
    <StrictMode>
      <ToastProvider>
        <RootErrorBoundary>
          <App />
        </RootErrorBoundary>
        <ToastStack />
      </ToastProvider>
    </StrictMode>,
  );
};
