import {
  acceptAuthResult,
  forgotPassword,
  getVerificationStatus,
  login,
  register,
  resendVerification,
} from '../account.ts';
import { request } from '../request.ts';
import { getAccessToken, getEmail, logout } from '../session.ts';
import { createAuthClient } from './client.ts';
import { LegacySignInScreen } from './legacy-screen.tsx';
import { SignInScreen } from './screen.tsx';

const service = {
  login,
  register,
  forgotPassword,
  getVerificationStatus,
  resendVerification,
  logout,
  getAccessToken,
  getEmail,
  ...createAuthClient({ request, acceptTokens: acceptAuthResult }),
};

const olderScreenWanted = (): boolean => {
  try {
    return localStorage.getItem('tovix.auth.version') === 'legacy';
  } catch {
    return false;
  }
};

/** What the window shows until somebody with a verified account is signed in. */
export const SignInGate = (props: { onAuthed: () => void }) =>
  olderScreenWanted() ? (
    <LegacySignInScreen {...props} />
  ) : (
    <SignInScreen service={service} {...props} />
  );
