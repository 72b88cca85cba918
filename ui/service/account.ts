/*
 * Signs users in and up, asks for mails about passwords and verification, and records in the
 * session what the service answers. Calls made through post go out with auth: false, as they need
 * no session; the verification status is asked without that option.
 */
import type { SignInResult } from '../../common/bridge/sign-in.ts';
import { requestWhileHeard } from './request-while-heard.ts';
import { getTokens, getUserId, setTokens, startSession } from './session.ts';

/** The calls that begin a session or ask about its account. */

const post = <T>(path: string, body: unknown): Promise<T> =>
  requestWhileHeard(path, { method: 'POST', body, auth: false });

export const login = async (email: string, password: string): Promise<SignInResult> => {
  const result = await post<SignInResult>('/auth/login', { email, password });
  // Awaited before returning, so the session has been started when the caller goes on. A failed
  // request throws earlier and starts none.
  await startSession(email, result);
  return result;
};

export const register = async (
  email: string,
  password: string,
  name: string,
  termsAccepted = true,
): Promise<SignInResult> => {
  const result = await post<SignInResult>('/auth/register', {
    email,
    password,
    name,
    terms_accepted: termsAccepted,
  });
  await startSession(email, result);
  return result;
};

/** Adopts a sign-in that came by a code or through the browser. */
export const acceptAuthResult = async (result: SignInResult): Promise<void> => {
  // The type is no proof at run time, so both tokens are checked before a session is built on
  // them.
  if (typeof result?.access_token !== 'string' || typeof result.refresh_token !== 'string')
    throw new Error('Invalid sign-in response.');
  await startSession(result.email || result.phone || null, result);
};

export const forgotPassword = (email: string): Promise<unknown> =>
  post('/auth/forgot-password', { email });

export const resendVerification = (email: string): Promise<unknown> =>
  post('/auth/resend-verification', { email });

export const getVerificationStatus = async (): Promise<{ verified: boolean }> => {
  // Noted before the request, to be compared with the user at the time of the answer.
  const asked = getUserId();
  const status = await requestWhileHeard<{ verified: boolean }>('/auth/verification-status');
  const tokens = getTokens();
  // The answer may come after another account signed in.
  if (status?.verified === true && tokens && getUserId() === asked)
    await setTokens({ ...tokens, email_verified: true });
  return status;
};
