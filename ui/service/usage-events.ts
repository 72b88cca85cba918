import { settings } from '../bridge.ts';
import { getEmail } from './session.ts';

const LONGEST_DETAIL = 200;
const LONGEST_CRASH = 150;
const MOST_CRASHES = 3;

/** Sent and forgotten: whatever becomes of it, the page goes on as if it had not been sent. */
export const sendUsageEvent = (name: string, detail = '', { anonymous = false } = {}): void => {
  const { usageEventEndpoint, usageEventKey } = settings();
  const event = {
    key: usageEventKey,
    name,
    email: (!anonymous && getEmail()) || '',
    detail: detail.slice(0, LONGEST_DETAIL),
    source: 'app',
  };
  fetch(usageEventEndpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(event),
    keepalive: true,
  }).catch(() => {});
};

const isCancelled = (reason: unknown): boolean => {
  const { name, code } = (reason ?? {}) as { name?: unknown; code?: unknown };
  return name === 'AbortError' || code === 'aborted';
};

/** Reports the first few errors of this page load that nothing handled. */
export const installCrashReporter = (): void => {
  let sent = 0;
  const report = (message: string): void => {
    if (sent === MOST_CRASHES) return;
    sent += 1;
    sendUsageEvent('app_crashed', message.slice(0, LONGEST_CRASH));
  };
  window.addEventListener('error', ({ error, message }) =>
    report(String(error?.message || message || 'error')),
  );
  window.addEventListener('unhandledrejection', ({ reason }) => {
    if (!isCancelled(reason)) report(String(reason?.message || reason || 'rejection'));
  });
};
