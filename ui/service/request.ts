/*
 * Sends JSON calls to the cloud service and turns the replies into data or an `ApiError`.
 * `request` builds the headers, sends once and, on a 401, may get a fresh token and send a second
 * time before `readReply` parses whatever came last. The tokens live in the session store shared
 * with the rest of the page, so code after an await compares the store with what it held before
 * and gives way to a logout or another sign-in.
 */
import type { AuthTokens } from '../../common/bridge/sign-in.ts';
import { errorMessage } from '../../common/coded-error.ts';
import { desktopBridge, settings } from '../bridge.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import {
  getAccessToken,
  getTokens,
  getUserId,
  isAuthenticated,
  setTokens,
  useSession,
} from './session.ts';

/** The pages' only way to the cloud service. */

/** Which control or event caused a call that ends somebody's work. */
export interface AuditInfo {
  origin?: string;
  actionId?: string;
  /** Whether a real input event of the user caused it; absent when unknown. */
  eventTrusted?: boolean;
  reasonCode?: string;
  errorCode?: string;
}

export interface RequestOptions {
  method?: string;
  body?: unknown;
  /** Send the session's token, and refresh it when it has expired. */
  auth?: boolean;
  retry?: boolean;
  signal?: AbortSignal;
  /** Runs whenever something of the reply has come. */
  onData?: () => void;
  audit?: AuditInfo;
  /** The call may outlive the page. */
  keepalive?: boolean;
}

export class ApiError extends Error {
  readonly status: number;
  /** The reply's body; null when it was empty. */
  readonly data: unknown;

  constructor(message: string, status: number, data: unknown) {
    super(message);
    this.name = 'ApiError';
    this.status = status;
    this.data = data;
  }
}

/**
 * The prefix appears only in the fallback: browsers offer `randomUUID` in secure contexts only,
 * and elsewhere the time plus a random tail has to do.
 */
const newId = (prefix: string): string =>
  globalThis.crypto?.randomUUID?.() ??
  `${prefix}${Date.now()}_${Math.random().toString(36).slice(2)}`;

/**
 * Made once when the module loads, so calls from the same page load carry the same value.
 */
const clientSession = newId('session_');

/**
 * The order of the tests matters: "darwin" contains "win", so the macOS test must come before the
 * Windows one. An unlisted name such as "FreeBSD" passes through as "freebsd", and an empty one
 * becomes "unknown".
 */
export const platformWord = (platform: string): string => {
  if (/mac|darwin/i.test(platform)) return 'macos';
  if (/win/i.test(platform)) return 'windows';
  if (/linux/i.test(platform)) return 'linux';
  return platform.slice(0, 40).toLowerCase() || 'unknown';
};

const reportedPlatform = (): string => {
  const { userAgentData, platform, userAgent } = navigator as Navigator & {
    userAgentData?: { platform?: string };
  };
  return userAgentData?.platform || platform || userAgent || '';
};

/**
 * Keeps printable ASCII only, because `fetch` throws on header values with line breaks or
 * characters beyond Latin-1. "Žofie" becomes "ofie", and a missing value becomes an empty string.
 */
const headerText = (value: string | undefined, length = 160): string =>
  (value ?? '').replace(/[^ -~]/g, '').slice(0, length);

const headersFor = (token: string | null, audit: AuditInfo | undefined): HeadersInit => ({
  'Content-Type': 'application/json',
  'X-Tovix-Data-Version': '2',
  'X-Tovix-Client-Platform': headerText(platformWord(reportedPlatform())),
  'X-Tovix-Client-Session': clientSession,
  'X-Tovix-App-Version': headerText(navigator.userAgent, 240),
  ...(token && { Authorization: `Bearer ${token}` }),
  ...(audit && {
    'X-Tovix-Action-Origin': headerText(audit.origin),
    'X-Tovix-Action-Id': headerText(audit.actionId),
    'X-Tovix-Event-Trusted': String(audit.eventTrusted ?? 'unknown'),
    'X-Tovix-Reason-Code': headerText(audit.reasonCode),
    'X-Tovix-Error-Code': headerText(audit.errorCode),
  }),
});

export const getApiBase = (): string => {
  const configured = settings().serviceUrl;
  // The override in `localStorage` counts only in a plain browser; with the desktop bridge present
  // the configured address stands.
  if (desktopBridge()) return configured;
  try {
    return localStorage.getItem('cloud.apiBase') || configured;
  } catch {
    return configured;
  }
};

const refreshInBrowser = async (tokens: AuthTokens): Promise<boolean> => {
  const response = await fetch(`${getApiBase()}/auth/refresh`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ refresh_token: tokens.refresh_token }),
  });
  if (!response.ok) return false;
  const refreshed: AuthTokens = await response.json();
  // Compared by identity: a logout leaves null and another sign-in a different object, and in both
  // cases the reply that arrived late must not overwrite the session.
  if (getTokens() !== tokens) return isAuthenticated();
  await setTokens(refreshed);
  return true;
};

/** One attempt to replace an expired access token; true when a usable one is held afterwards. */
export const refreshTokens = async (): Promise<boolean> => {
  const tokens = getTokens();
  if (!tokens?.refresh_token) return false;
  try {
    const bridge = desktopBridge();
    if (!bridge) return await refreshInBrowser(tokens);
    const stored = await bridge.authSecureRefresh({ accessToken: tokens.access_token });
    // A logout or another sign-in meanwhile wins over the reply.
    if (getAccessToken() !== tokens.access_token) return isAuthenticated();
    if (!stored?.tokens?.access_token) return false;
    const { tokens: renewed, email } = stored;
    // The new e-mail is spread in only when the bridge sent one, so a reply without it keeps the
    // address already held.
    useSession.setState({ tokens: renewed, hasExpired: false, ...(email && { email }) });
    return true;
  } catch (error) {
    // Only a refusal with 400, 401 or 403 marks the session as expired. Other errors, such as a
    // lost connection, also return false but leave the mark alone, so a later call can try again.
    const isRefused = /^auth_refresh_http_40[013]$/.test(errorMessage(error));
    if (isRefused && getTokens() === tokens) useSession.setState({ hasExpired: true });
    return false;
  }
};

/**
 * Takes the first filled field of detail, message and status text. A detail of `{ message: 'Too
 * long' }` yields "Too long"; an object or list without a message is shown as JSON.
 */
const errorText = (response: Response, data: unknown): string => {
  const { detail, message } = (data ?? {}) as { detail?: unknown; message?: unknown };
  const found = detail || message || response.statusText || 'request failed';
  if (typeof found === 'string') return found;
  const inner = (found as { message?: unknown }).message;
  return inner ? String(inner) : JSON.stringify(found);
};

const readText = async ({ body }: Response, onData?: () => void): Promise<string> => {
  // Passes the parts on unchanged and calls `onData` for each, so a caller can tell a slow reply
  // from a silent one. Without a body the pipe is undefined and the text is empty.
  const listening = new TransformStream<Uint8Array, Uint8Array>({
    transform: (part, reader) => {
      onData?.();
      reader.enqueue(part);
    },
  });
  return new Response(body?.pipeThrough(listening)).text();
};

const readReply = async (response: Response, onData?: () => void): Promise<unknown> => {
  const text = await readText(response, onData);
  const data: unknown = text ? JSON.parse(text) : null;
  if (response.ok) return data;
  throw new ApiError(sanitizeErrorMessage(errorText(response, data)), response.status, data);
};

export const request = async <T = unknown>(
  path: string,
  options: RequestOptions = {},
): Promise<T> => {
  const { method = 'GET', body, auth = true, retry = true, keepalive = false } = options;
  const { signal, onData } = options;
  // Built once, outside `send`, so a repeated call keeps its action id. Without an origin no audit
  // headers are sent at all.
  const audit = options.audit?.origin
    ? { ...options.audit, actionId: options.audit.actionId || newId('action_') }
    : undefined;
  const send = async (token: string | null): Promise<Response> => {
    const response = await fetch(`${getApiBase()}${path}`, {
      method,
      headers: headersFor(token, audit),
      body: body ? JSON.stringify(body) : undefined,
      signal,
      keepalive,
    });
    onData?.();
    return response;
  };

  const token = auth ? getAccessToken() : null;
  // Read before the first send, because the account can change during the awaits below.
  const owner = getUserId();
  let response = await send(token);
  // At most one repeat: if the second attempt also gets a 401, `readReply` throws it as an
  // `ApiError`. With `auth` or `retry` off, the first 401 is final.
  if (response.status === 401 && auth && retry) {
    // Another call may have replaced the token while this one was on its way.
    const renewed = getAccessToken() === token ? await refreshTokens() : getAccessToken() !== null;
    // What one account asked for is never repeated in the name of another.
    if (renewed && getUserId() === owner) response = await send(getAccessToken());
  }
  return (await readReply(response, onData)) as T;
};
