import { request } from './define.ts';

export interface AuthTokens {
  access_token: string;
  refresh_token: string;
  token_type: string;
  email_verified?: boolean;
}

export interface AuthRecord {
  tokens: AuthTokens | null;
  email: string | null;
}

export const signInChannels = {
  'auth-secure-load': request<() => AuthRecord | null>({ rule: 'main' }),
  'auth-secure-save': request<(record: AuthRecord) => { ok: true }>({ rule: 'main' }),
  'auth-secure-refresh': request<(sent: { accessToken: string }) => AuthRecord | null>({
    rule: 'main',
  }),
  'auth-secure-clear': request<() => unknown>({ rule: 'main' }),
  'auth-browser-start': request<(provider: unknown) => unknown>({ rule: 'trusted' }),
  'auth-browser-ready': request<(attempt: unknown) => unknown>({ rule: 'trusted' }),
  'auth-browser-cancel': request<(attempt: unknown) => unknown>({ rule: 'trusted' }),
  'auth-password-available': request<(...args: unknown[]) => unknown>({ rule: 'trusted' }),
  'auth-password-load': request<(...args: unknown[]) => unknown>({ rule: 'trusted' }),
  'auth-password-status': request<(email: string, password: string) => unknown>({
    rule: 'trusted',
  }),
  'auth-password-save': request<(...args: unknown[]) => unknown>({ rule: 'trusted' }),
  'auth-password-forget': request<(...args: unknown[]) => unknown>({ rule: 'trusted' }),
  'auth-account-list': request<() => unknown>({ rule: 'trusted' }),
};
