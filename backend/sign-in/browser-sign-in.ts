import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserProvider, SignInResult } from '../../common/bridge/sign-in.ts';
import { codedError } from '../../common/coded-error.ts';
import type { BrowserSession, OpenBrowserSession } from './browser-session.ts';

const REQUEST_LIMIT_MS = 20_000;

export interface BrowserSignInOptions {
  serviceUrl: string;
  /** The one page of each provider, as origin and path, that may be opened. */
  endpoints: Record<BrowserProvider, string>;
  openExternal: (address: string) => Promise<void>;
  /** Where a program can watch the browser's window. */
  openExternalSession?: OpenBrowserSession;
  timeoutMs?: number;
  pollMs?: number;
  /** How long a user who is back may still be signed in before the attempt counts as given up. */
  returnGraceMs?: number;
}

interface Proof {
  flow_id: string;
  code_verifier: string;
}

interface Attempt {
  provider: BrowserProvider;
  controller: AbortController;
  /** There from the moment the browser is opened. */
  proof: Proof | null;
  browser: BrowserSession | null;
  left: boolean;
  windowClosed: boolean;
  returnTimer: NodeJS.Timeout | null;
  /** The user is back to stay: one more question tells whether they finished in the browser. */
  lastQuestion: boolean;
  cancelled: boolean;
}

const invalidResponse = () => new Error('Invalid sign-in response.');

const isText = (value: unknown): value is string => typeof value === 'string';

/** Signs in through Google or Apple in the system's browser, with the proof kept on this side. */
export const createBrowserAuth = (options: BrowserSignInOptions) => {
  const { serviceUrl, endpoints, openExternal, openExternalSession } = options;
  const { timeoutMs = 300_000, pollMs = 1000, returnGraceMs = 1500 } = options;
  let current: Attempt | null = null;
  let ended: Promise<unknown> = Promise.resolve();
  let cancels = 0;

  const post = async (
    path: string,
    body: unknown,
    signal?: AbortSignal,
  ): Promise<Record<string, unknown>> => {
    const limit = AbortSignal.timeout(REQUEST_LIMIT_MS);
    const response = await fetch(`${serviceUrl}/auth/desktop/${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal: signal ? AbortSignal.any([limit, signal]) : limit,
    });
    const reply = ((await response.json()) ?? {}) as Record<string, unknown>;
    if (response.ok) return reply;
    const message = isText(reply.detail)
      ? reply.detail
      : 'Sign-in could not be completed. Please try again.';
    throw codedError(message, message === 'Sign-in cancelled.' ? 'AUTH_CANCELLED' : 'AUTH_FAILED');
  };

  const isExpectedPage = (address: unknown, provider: BrowserProvider): address is string => {
    if (!isText(address) || !URL.canParse(address)) return false;
    const { origin, pathname, username, password } = new URL(address);
    return origin + pathname === endpoints[provider] && !username && !password;
  };

  const cancel = async (): Promise<void> => {
    cancels++;
    const attempt = current;
    if (!attempt) return;
    attempt.cancelled = true;
    attempt.controller.abort();
    if (attempt.proof) await post('cancel', attempt.proof).catch(() => {});
  };

  const clearReturn = (attempt: Attempt): void => {
    if (attempt.returnTimer) clearTimeout(attempt.returnTimer);
    attempt.returnTimer = null;
    attempt.lastQuestion = false;
  };

  const endSoon = (attempt: Attempt): void => {
    clearReturn(attempt);
    attempt.returnTimer = setTimeout(() => {
      attempt.lastQuestion = true;
    }, returnGraceMs);
  };

  const openPage = async (attempt: Attempt, address: string): Promise<void> => {
    const { signal } = attempt.controller;
    if (!openExternalSession) {
      // Some openers take their time, and whoever cancelled may be waiting for the next attempt.
      await Promise.race([openExternal(address), once(signal, 'abort')]);
      return;
    }
    const onClose = () => {
      if (attempt !== current || signal.aborted) return;
      attempt.windowClosed = true;
      endSoon(attempt);
    };
    attempt.browser = await openExternalSession(address, { signal, onClose });
  };

  const signIn = async (attempt: Attempt): Promise<SignInResult> => {
    const { provider, controller } = attempt;
    const { signal } = controller;
    const verifier = randomBytes(32).toString('base64url');
    const started = await post(
      'start',
      { provider, code_challenge: createHash('sha256').update(verifier).digest('base64url') },
      signal,
    );
    signal.throwIfAborted();
    const { authorization_url: address, flow_id: flow } = started;
    if (!isExpectedPage(address, provider) || !isText(flow) || !/^[A-Za-z0-9_-]{43}$/.test(flow))
      throw invalidResponse();
    attempt.proof = { flow_id: flow, code_verifier: verifier };
    await openPage(attempt, address);

    for (;;) {
      await wait(pollMs, undefined, { signal });
      const { lastQuestion } = attempt;
      const reply = await post('complete', attempt.proof, signal);
      if (reply.status === 'pending') {
        // Whoever left the application again meanwhile is still at it.
        if (lastQuestion && attempt.lastQuestion) void cancel();
        continue;
      }
      signal.throwIfAborted();
      if (
        reply.status !== 'complete' ||
        !isText(reply.access_token) ||
        !isText(reply.refresh_token)
      )
        throw invalidResponse();
      return reply as unknown as SignInResult;
    }
  };

  const run = async (provider: BrowserProvider): Promise<SignInResult> => {
    const attempt: Attempt = {
      provider,
      controller: new AbortController(),
      proof: null,
      browser: null,
      left: false,
      windowClosed: false,
      returnTimer: null,
      lastQuestion: false,
      cancelled: false,
    };
    current = attempt;
    const limit = setTimeout(() => attempt.controller.abort(), timeoutMs);
    try {
      return await signIn(attempt);
    } catch (error) {
      if (!attempt.controller.signal.aborted) throw error;
      throw attempt.cancelled
        ? codedError('Sign-in cancelled.', 'AUTH_CANCELLED')
        : codedError('Sign-in timed out. Please try again.', 'AUTH_TIMEOUT');
    } finally {
      clearReturn(attempt);
      attempt.browser?.close();
      clearTimeout(limit);
      current = null;
    }
  };

  const start = async (provider: BrowserProvider): Promise<SignInResult> => {
    if (provider !== 'google' && provider !== 'apple') throw new Error('Unknown sign-in method.');
    // Whoever cancels one method and takes the other at once need not know how long an end takes.
    const cancelsBefore = cancels;
    while (current?.cancelled) await ended;
    if (cancels !== cancelsBefore) throw codedError('Sign-in cancelled.', 'AUTH_CANCELLED');
    if (current) throw new Error('Sign-in is already open.');
    const result = run(provider);
    ended = result.catch(() => {});
    return result;
  };

  const onAppBlur = (): void => {
    if (!current?.proof) return;
    current.left = true;
    if (!current.windowClosed) clearReturn(current);
  };

  const onAppFocus = (): void => {
    const attempt = current;
    if (!attempt?.proof || !attempt.left) return;
    if (attempt.controller.signal.aborted || attempt.returnTimer) return;
    // The program will tell when the user gives up; Apple's pages may move to another window.
    if (attempt.provider === 'google' && attempt.browser?.tracksWindow()) return;
    endSoon(attempt);
  };

  return { start, cancel, onAppBlur, onAppFocus };
};
