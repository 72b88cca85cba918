import type { SignInResult } from '../../common/bridge/sign-in.ts';
import { request } from './request.ts';
import { getTokens, getUserId, setTokens, startSession } from './session.ts';

/** The calls that begin a session or ask about its account. */

export const login = async (email: string, password: string): Promise<SignInResult> => {
  const result = await request<SignInResult>('/auth/login', {
    method: 'POST',
    body: { email, password },
    auth: false,
  });
  await startSession(email, result);
  return result;
};

export const register = async (
  email: string,
  password: string,
  name: string,
  termsAccepted = true,
): Promise<SignInResult> => {
  const result = await request<SignInResult>('/auth/register', {
    method: 'POST',
    body: { email, password, name, terms_accepted: termsAccepted },
    auth: false,
  });
  await startSession(email, result);
  return result;
};

/** Adopts a sign-in that came by a code or through the browser. */
export const acceptAuthResult = async (result: SignInResult): Promise<void> => {
  if (typeof result?.access_token !== 'string' || typeof result.refresh_token !== 'string')
    throw new Error('Invalid sign-in response.');
  await startSession(result.email || result.phone || null, result);
};

export const forgotPassword = (email: string): Promise<unknown> =>
  request('/auth/forgot-password', { method: 'POST', body: { email }, auth: false });

export const resendVerification = (email: string): Promise<unknown> =>
  request('/auth/resend-verification', { method: 'POST', body: { email }, auth: false });

export const getVerificationStatus = async (): Promise<{ verified: boolean }> => {
  const asked = getUserId();
  const status = await request<{ verified: boolean }>('/auth/verification-status');
  const tokens = getTokens();
  // The answer may come after another account signed in.
  if (status?.verified === true && tokens && getUserId() === asked)
    await setTokens({ ...tokens, email_verified: true });
  return status;
};
