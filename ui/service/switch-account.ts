import { isValidEmail } from '../../common/email.ts';
import { desktopBridge } from '../bridge.ts';
import { authConfirmDialog } from './confirm-dialog.ts';
import { getEmail } from './session.ts';
import { areUploadsUnderWay } from './uploads-under-way.ts';

const MOST_ACCOUNTS = 5;

let pendingSignInEmail = '';

/** The e-mail that the last account switch chose, for the first sign-in screen that asks. */
export const takePendingSignInEmail = (): string => {
  const email = pendingSignInEmail;
  pendingSignInEmail = '';
  return email;
};

/** Whoever is asked before a log-out hears what else ends. */
const withUploads = (message: string): string =>
  areUploadsUnderWay()
    ? `${message} Footage is still uploading: that ends when you log out, and you can start it again when you come back.`
    : message;

const rememberedEmails = async (bridge: typeof desktopBridge): Promise<unknown[]> => {
  try {
    return (await bridge()?.authAccountList?.()) ?? [];
  } catch {
    return [];
  }
};

/** Signs out and leaves the chosen e-mail to the sign-in screen; nobody is signed in by it. */
export const switchAccount = async (
  currentEmail: string | null,
  signOut: () => Promise<void>,
  bridge = desktopBridge,
  confirm: typeof authConfirmDialog = authConfirmDialog,
): Promise<void> => {
  // They are remembered in small letters, however the current one was typed.
  const others = (await rememberedEmails(bridge)).filter(
    (email) => email !== currentEmail?.toLowerCase(),
  );
  const known = [currentEmail, ...others].filter(isValidEmail);
  const accounts = [...new Set(known)].slice(0, MOST_ACCOUNTS);
  const chosen = await confirm<string | null>({
    title: 'Switch account',
    message: withUploads('Choose an account to sign in.'),
    choices: [
      ...accounts.map((email): [string, string] => [
        email === currentEmail ? `${email} (current)` : email,
        email,
      ]),
      ['Use another account', ''],
      ['Cancel', null],
    ],
  });
  if (chosen === null || chosen === currentEmail) return;
  if (chosen && !accounts.includes(chosen)) return;

  pendingSignInEmail = chosen;
  try {
    await signOut();
    // A sign-out can end without an error and still have kept the session.
    const stored = await bridge()?.authSecureLoad?.();
    if (stored?.tokens) pendingSignInEmail = '';
  } catch (error) {
    pendingSignInEmail = '';
    throw error;
  }
};

const confirmEndOfUploads = (account: string): Promise<boolean> =>
  authConfirmDialog({
    title: 'Log in again?',
    account,
    message:
      'Footage is still uploading: that ends when you log in again, and you can start it again then.',
    accept: 'Log in',
    cancel: 'Cancel',
  });

/** For an account whose sign-in has expired. */
export const signInAgain = async (signOut: () => Promise<void>): Promise<void> => {
  const email = getEmail() ?? '';
  if (areUploadsUnderWay() && !(await confirmEndOfUploads(email))) return;
  pendingSignInEmail = email;
  await signOut();
};

export const confirmLogout = (email: string | null): Promise<boolean> =>
  authConfirmDialog({
    title: 'Log out of Tovix?',
    account: email ?? '',
    message: withUploads('You’ll need to log in again to access your projects.'),
    accept: 'Log out',
    cancel: 'Cancel',
    page: true,
  });
