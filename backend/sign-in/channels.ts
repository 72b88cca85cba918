/*
 * Sets up the sign-in services of one application and maps channel names to them: the stored
 * session, browser sign-in, saved passwords and upload leases. A browser sign-in passes through
 * start, which takes a hold and waits for the outcome, and then ready, which gives the hold back
 * and brings the window forward; cancel can end it at either stage. Session handlers and leases
 * work on the same credentials, so clearing the session also stops the leases and the running
 * browser attempt.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type {
  BrowserProvider,
  BrowserSignInCode,
  BrowserSignInReply,
} from '../../common/bridge/sign-in.ts';
import type { Page } from '../../shell/types.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { createExternalBrowserSession } from './browser-session.ts';
import { createBrowserAuth } from './browser-sign-in.ts';
import { createPasswordStore } from './password-store.ts';
import { createStoredSignIn } from './stored-sign-in.ts';
import { createUploadLeasePump } from './upload-lease.ts';
import { createUploadLeaseLog } from './upload-lease-log.ts';

/** A little longer than an attempt can take, for a page that never says that it is ready. */
const HELD_AT_MOST_MS = 330_000;

/**
 * On macOS the browser is opened through a session that gets a watching program; elsewhere that
 * option stays undefined, and the sign-in falls back to openExternal.
 */
const browserAuthFor = ({ desktop, settings, isPackaged, folders }: Application) => {
  const openExternal = desktop.openAddress;
  const watchProgram = isPackaged
    ? join(folders.resources, 'auth/auth-window-watch')
    : join(folders.application, 'build/auth-window-watch');
  return createBrowserAuth({
    serviceUrl: settings.serviceUrl,
    endpoints: { google: settings.googleAuthorizationUrl, apple: settings.appleAuthorizationUrl },
    openExternal,
    openExternalSession:
      process.platform === 'darwin'
        ? createExternalBrowserSession({ openExternal, watchProgram })
        : undefined,
  });
};

/** One browser sign-in for the page: it holds its attempt until it shows what came of it. */
const createBrowserAttempts = (app: Application) => {
  const auth = browserAuthFor(app);
  // The id of the attempt the page has yet to acknowledge, or null when another may begin.
  let held: string | null = null;
  // Does nothing until the first hold replaces it, so cancel may call it at any time; a repeated
  // call finds nothing left to undo.
  let release = (): void => {};

  const hold = (): string => {
    const attempt = randomUUID();
    // Kept for the release, so that the listeners come off the window they were put on even if the
    // main window has changed.
    const window = app.mainWindow();
    // The arrow looks up `release` when the timer fires, as it is assigned further down. With
    // unref the timer does not keep the process running. It frees the hold after 330 seconds,
    // against the 300 an attempt gets by default.
    const bound = setTimeout(() => release(), HELD_AT_MOST_MS).unref();
    window?.on('blur', auth.onAppBlur);
    window?.on('focus', auth.onAppFocus);
    held = attempt;
    release = () => {
      held = null;
      clearTimeout(bound);
      window?.off('blur', auth.onAppBlur);
      window?.off('focus', auth.onAppFocus);
    };
    return attempt;
  };

  const start = async (page: Page, provider: BrowserProvider): Promise<BrowserSignInReply> => {
    // No await stands between this check and the hold, so two calls cannot both get past it.
    if (held) return { error: 'Sign-in is already open.' };
    const attempt = hold();
    // After a reload nobody waits for it, and the new page must be able to begin another.
    page.onGone(() => {
      // A page may go long after its attempt was released; the comparison keeps it from cancelling
      // a later one.
      if (held === attempt) void cancel();
    });
    // A failure becomes a value that carries the attempt as well, since the hold outlasts success
    // and failure alike and the page needs the id for ready.
    const outcome = await auth.start(provider).then(
      (data) => ({ data, attempt }),
      (error: Error & { code?: BrowserSignInCode }) => ({
        error: error.message || 'Sign-in could not be completed.',
        code: error.code,
        attempt,
      }),
    );
    // A minimized page draws nothing, and it comes to the front only once it shows the next step.
    const window = app.mainWindow();
    if (window?.minimized) await window.restore();
    return outcome;
  };

  const ready = async (attempt: string): Promise<{ ok: boolean }> => {
    // Without the first test, a null from the page would equal an empty hold.
    if (!held || attempt !== held) return { ok: false };
    // Released before the window is touched: the focus listener is gone by then, so bringing the
    // window forward is not taken for the user's return.
    release();
    const window = app.mainWindow();
    if (window?.minimized) await window.restore();
    await window?.show();
    await window?.focus();
    return { ok: true };
  };

  const cancel = async (): Promise<{ ok: true }> => {
    // The hold goes first, so a new start need not wait here while the cancellation is sent;
    // auth.start itself waits for the cancelled attempt to end.
    release();
    await auth.cancel();
    return { ok: true };
  };

  // Abandoning ends the attempt but leaves the hold: the page still receives the cancelled outcome
  // and acknowledges it through ready.
  return { start, ready, cancel, abandon: () => void auth.cancel() };
};

export const signInChannels: Feature = (app) => {
  const { credentials, settings, safeStorage, folders } = app;
  const browser = createBrowserAttempts(app);
  const stored = createStoredSignIn(app);
  const leases = createUploadLeasePump({
    serviceUrl: settings.serviceUrl,
    readAuth: credentials.readSecureAuth,
    refreshAuth: credentials.refreshSecureAuth,
    report: createUploadLeaseLog(folders.userData, settings.appVersion),
  });
  const passwords = createPasswordStore({
    safeStorage,
    file: join(folders.userData, 'password.secure'),
    platform: process.platform,
    userPresence: app.desktop.userPresence,
  });
  app.onQuit(leases.stopAll);
  app.onQuit(() => void browser.cancel());

  return {
    'auth-secure-load': stored.load,
    'auth-secure-save': (_caller, session) => stored.save(session),
    'auth-secure-refresh': (_caller, sent) =>
      credentials.refreshSecureAuth(String(sent?.accessToken ?? '')),
    'auth-secure-clear': () => {
      // The leases stop before the tokens they read are removed, and no await in between lets
      // another handler run halfway.
      leases.stopAll();
      browser.abandon();
      credentials.clearSecureAuth();
      return { ok: true };
    },
    'auth-browser-start': ({ page }, provider) => browser.start(page, provider),
    'auth-browser-ready': (_caller, attempt) => browser.ready(attempt),
    'auth-browser-cancel': () => browser.cancel(),
    'auth-password-available': () => passwords.available(),
    'auth-password-load': (_caller, email) => passwords.load(email),
    'auth-password-status': (_caller, email, password) => passwords.status(email, password),
    'auth-password-save': (_caller, password) => passwords.save(password),
    'auth-password-forget': (_caller, email) => passwords.forget(email),
    'auth-account-list': () => credentials.rememberedAccounts(),
    'upload-lease-start': ({ page }, lease) => {
      const isStarted = leases.start(lease ?? {});
      // An upload ends with its page; kept open, its job would never be given up.
      if (isStarted) page.onGone(() => leases.stop(lease.jobId));
      return isStarted;
    },
    'upload-lease-stop': (_caller, lease) => {
      leases.stop(String(lease?.jobId ?? ''));
      return true;
    },
  };
};
