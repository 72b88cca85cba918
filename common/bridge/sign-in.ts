/*
 * Types the calls for a stored session, for sign-in through a browser and for remembered
 * passwords. A browser sign-in starts with a provider, and its reply carries an attempt that the
 * page hands back when it is ready; cancelling names no attempt. The session calls have the rule
 * 'main', all others 'trusted'.
 */
import { request } from './define.ts';

export interface AuthTokens {
  access_token: string;
  refresh_token: string;
  token_type: string;
  /** Absent counts as verified until the session is read back from its store. */
  email_verified?: boolean;
}

/**
 * Tokens and email can each be null, and loading or refreshing may answer null for the whole
 * record, so a caller has to check both levels.
 */
export interface AuthRecord {
  tokens: AuthTokens | null;
  email: string | null;
}

/** What the service answers to a finished sign-in. */
export interface SignInResult extends AuthTokens {
  email?: string;
  phone?: string;
}

export type BrowserProvider = 'google' | 'apple';

/**
 * The code is optional in a failed reply, so a page must also cope with an error that has only its
 * text.
 */
export type BrowserSignInCode = 'AUTH_CANCELLED' | 'AUTH_TIMEOUT' | 'AUTH_FAILED';

/** The attempt stays open until the page says that it is ready or cancels. */
export type BrowserSignInReply =
  | { data: SignInResult; attempt: string; error?: undefined }
  | { error: string; code?: BrowserSignInCode; attempt?: string; data?: undefined };

export interface SavedPassword {
  email: string;
  password: string;
}

export const signInChannels = {
  'auth-secure-load': request<() => AuthRecord | null>({ rule: 'main' }),
  'auth-secure-save': request<(record: AuthRecord) => { ok: true }>({ rule: 'main' }),
  'auth-secure-refresh': request<(sent: { accessToken: string }) => AuthRecord | null>({
    rule: 'main',
  }),
  'auth-secure-clear': request<() => { ok: true }>({ rule: 'main' }),
  'auth-browser-start': request<(provider: BrowserProvider) => BrowserSignInReply>({
    rule: 'trusted',
  }),
  'auth-browser-ready': request<(attempt: string) => { ok: boolean }>({ rule: 'trusted' }),
  'auth-browser-cancel': request<() => { ok: true }>({ rule: 'trusted' }),
  'auth-password-available': request<() => boolean>({ rule: 'trusted' }),
  'auth-password-load': request<(email: string) => SavedPassword | null>({ rule: 'trusted' }),
  'auth-password-status': request<
    (email: string, password?: string) => { saved: boolean; matches: boolean }
  >({ rule: 'trusted' }),
  'auth-password-save': request<
    (password: SavedPassword & { consent: boolean }) => { saved: true }
  >({ rule: 'trusted' }),
  'auth-password-forget': request<(email: string) => { removed: boolean }>({ rule: 'trusted' }),
  'auth-account-list': request<() => string[]>({ rule: 'trusted' }),
};
