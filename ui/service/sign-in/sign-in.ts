import type { SignInResult } from '../../../common/bridge/sign-in.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import type * as account from '../account.ts';
import type * as session from '../session.ts';
import { type Actions, createActions } from './actions.ts';
import { type AuthClient, PASSWORD_ONLY } from './client.ts';
import { createForm, type FormStore, showStep } from './form.ts';

/** Everything the screen talks to. */
export type SignInService = AuthClient &
  Pick<
    typeof account,
    'login' | 'register' | 'forgotPassword' | 'getVerificationStatus' | 'resendVerification'
  > &
  Pick<typeof session, 'logout' | 'getAccessToken' | 'getEmail'>;

/** One showing of the sign-in screen: each road through it works on this. */
export interface SignIn {
  service: SignInService;
  form: FormStore;
  actions: Actions;
  onAuthed: () => void;
  /** The browser has brought its result: leaving the screen must not cancel it. */
  browserResultArrived: boolean;
}

export const createSignIn = (service: SignInService, onAuthed: () => void): SignIn => {
  const signedIn = service.getAccessToken() !== null;
  const form = createForm({
    step: signedIn ? 'verify' : 'entry',
    email: (signedIn ? service.getEmail() : service.selectedAccount()) ?? '',
  });
  return { service, form, actions: createActions(form), onAuthed, browserResultArrived: false };
};

const OPTIONS_AGAIN_MS = 10_000;

/** Whoever signs in without a password needs the service's answer, however late the line is up. */
const followOptions = ({ service, form }: SignIn): (() => void) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let following = true;
  const ask = async () => {
    const options = await service.options();
    if (!following) return;
    form.setState({ options, optionsLoaded: true });
    if (options === PASSWORD_ONLY) timer = setTimeout(ask, OPTIONS_AGAIN_MS);
  };
  ask();
  return () => {
    following = false;
    clearTimeout(timer);
  };
};

/** Answers what leaves the screen again. */
export const openScreen = (signIn: SignIn): (() => void) => {
  const { service, actions } = signIn;
  safeLocalStorage?.removeItem('tovix.auth.email.v1');
  const stopFollowing = followOptions(signIn);
  return () => {
    stopFollowing();
    actions.abandon();
    if (!signIn.browserResultArrived) service.cancelSocial().catch(() => {});
  };
};

/** Answers whether the user got on: into the application or to the verification of the e-mail. */
export const finishSignIn = async (
  { service, form, onAuthed }: SignIn,
  result: SignInResult,
  still: StillCurrent,
  { accept }: { accept: boolean },
): Promise<boolean> => {
  if (!still()) return false;
  if (accept) await service.accept(result);
  if (!still()) return false;
  form.setState({ password: '', confirmation: '', code: '' });
  if (result.email_verified === false) showStep(form, 'verify');
  else onAuthed();
  return true;
};
