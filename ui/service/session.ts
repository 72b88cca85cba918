import { create } from 'zustand';
import type { AuthRecord, AuthTokens } from '../../common/bridge/sign-in.ts';
import { desktopBridge } from '../bridge.ts';
import { memoLast } from '../shared/memo-last.ts';

/** Who is signed in on this page, and with which tokens. Nothing here calls the service. */

interface Session extends AuthRecord {
  /** The stored session has been read. */
  hydrated: boolean;
  /** The service does not renew its tokens any more: only another sign-in helps. */
  hasExpired: boolean;
}

export const useSession = create<Session>(() => ({
  tokens: null,
  email: null,
  hydrated: false,
  hasExpired: false,
}));

/** Where a plain browser page keeps its session while it is open. */
const BROWSER_SESSION = 'cloud.devAuth';

export const getTokens = (): AuthTokens | null => useSession.getState().tokens;
export const getAccessToken = (): string | null => getTokens()?.access_token || null;
export const getEmail = (): string | null => useSession.getState().email;

export const isAuthenticated = (): boolean =>
  getAccessToken() !== null && getTokens()?.email_verified !== false;

export const decodeTokenPayload = (token: string | null): Record<string, unknown> | null => {
  try {
    const encoded = token?.split('.')[1]?.replace(/-/g, '+').replace(/_/g, '/') ?? '';
    const bytes = Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0));
    return JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    return null;
  }
};

const subjectOf = memoLast((token: string | null): string | null => {
  const subject = decodeTokenPayload(token)?.sub;
  return subject ? String(subject) : null;
});

/** The owner of everything that is stored for this account. */
export const getUserId = (): string | null => subjectOf(getAccessToken());

export const persistSession = async (): Promise<void> => {
  const { tokens, email } = useSession.getState();
  const bridge = desktopBridge();
  if (bridge) await bridge.authSecureSave({ tokens, email });
  else sessionStorage.setItem(BROWSER_SESSION, JSON.stringify({ tokens, email }));
};

/** Calls made from now on use the new tokens, whether or not they can be stored. */
export const setTokens = async (tokens: AuthTokens | null): Promise<void> => {
  useSession.setState({ tokens, hasExpired: false, ...(!tokens && { email: null }) });
  await persistSession();
};

export const startSession = (email: string | null, tokens: AuthTokens): Promise<void> => {
  useSession.setState({ email });
  return setTokens(tokens);
};

const loadStored = async (): Promise<AuthRecord | null> => {
  try {
    const bridge = desktopBridge();
    if (bridge) return await bridge.authSecureLoad();
    return JSON.parse(sessionStorage.getItem(BROWSER_SESSION) ?? 'null');
  } catch {
    return null;
  }
};

/** Earlier versions kept the tokens in the page's own storage. */
const moveOldSession = async (): Promise<AuthRecord | null> => {
  try {
    const tokens = localStorage.getItem('cloud.tokens');
    if (!tokens || !desktopBridge()) return null;
    const moved = { tokens: JSON.parse(tokens), email: localStorage.getItem('cloud.email') };
    useSession.setState(moved);
    await persistSession();
    return moved;
  } catch {
    return null;
  }
};

const removeLocal = (...keys: string[]): void => {
  for (const key of keys) {
    try {
      localStorage.removeItem(key);
    } catch {}
  }
};

/** Reads the stored session, once per page load; answers whether somebody is signed in. */
export const hydrateAuth = async (): Promise<boolean> => {
  if (useSession.getState().hydrated) return isAuthenticated();
  const loaded = (await loadStored()) ?? (await moveOldSession());
  removeLocal('cloud.tokens', 'cloud.email', 'tovix.uid');
  useSession.setState((session) => ({
    tokens: loaded?.tokens ?? session.tokens,
    email: loaded?.email ?? session.email,
    hydrated: true,
  }));
  return isAuthenticated();
};

/** Signed out at once; back as it was when the stored session cannot be removed. */
export const logout = async (): Promise<void> => {
  const { tokens, email } = useSession.getState();
  useSession.setState({ tokens: null, email: null, hasExpired: false });
  try {
    const bridge = desktopBridge();
    if (bridge) await bridge.authSecureClear();
    else sessionStorage.removeItem(BROWSER_SESSION);
  } catch (error) {
    if (!getTokens()) useSession.setState({ tokens, email });
    throw error;
  }
  removeLocal('tovix.auth.email.v1');
};
