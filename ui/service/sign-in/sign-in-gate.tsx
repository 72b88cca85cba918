/*
 * Chooses between two sign-in screens by a local storage entry and assembles the service object
 * that SignInScreen works with.
 */
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import * as account from '../account.ts';
import { request } from '../request.ts';
import * as session from '../session.ts';
import { createAuthClient } from './client.ts';
import { LegacySignInScreen } from './legacy-screen.tsx';
import { SignInScreen } from './screen.tsx';

/**
 * Later spreads win where names coincide, so a function of the auth client replaces one of the
 * same name from account or session.
 */
const service = {
  ...account,
  ...session,
  ...createAuthClient({ request, acceptTokens: account.acceptAuthResult }),
};

const olderScreenWanted = (): boolean =>
  safeLocalStorage?.getItem('tovix.auth.version') === 'legacy';

/** What the window shows until somebody with a verified account is signed in. */
export const SignInGate = (props: { onAuthed: () => void }) =>
  olderScreenWanted() ? (
    <LegacySignInScreen {...props} />
  ) : (
    <SignInScreen service={service} {...props} />
  );
