/*
 * Keeps an e-mail and password form in a vanilla zustand store and runs the account requests
 * behind it. The three async actions share one pattern: read a snapshot, return early when busy or
 * when the input is refused, set `busy`, await one request, clear `busy`. A failed request does
 * not reject to the caller but ends as a sentence in `error`. Moving between modes keeps the typed
 * name, address and password.
 */
import { createStore } from 'zustand/vanilla';
import { errorMessage } from '../../../common/coded-error.ts';
import { isValidEmail } from '../../../common/email.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { forgotPassword, login, register, resendVerification } from '../account.ts';
import { getAccessToken, getEmail } from '../session.ts';

/** The older sign-in: passwords and links by e-mail only. */

export type LegacyMode = 'login' | 'register' | 'forgot' | 'reset-sent' | 'verify';

interface LegacyForm {
  mode: LegacyMode;
  name: string;
  email: string;
  password: string;
  passwordVisible: boolean;
  busy: boolean;
  error: string;
  /** A verification e-mail has just gone out. */
  sent: boolean;
}

const SENT_MS = 30_000;
const INVALID_EMAIL = 'Please enter a valid email address.';
const SHORT_PASSWORD = 'Your password must be at least 10 characters long.';
const KNOWN_ACCOUNT = 'An account already exists for this email. Sign in instead.';

/**
 * Sorts a raw error text by the words in it; the first match wins, so the order of the tests
 * matters. "Email already registered" has both "already" and "register" and becomes KNOWN_ACCOUNT,
 * while "Password must be at least 8 characters" passes the first three tests and becomes
 * SHORT_PASSWORD.
 */
export const legacySignInErrorText = (message: string, mode: string): string => {
  const text = message.toLowerCase();
  const mentions = (...words: string[]) => words.some((word) => text.includes(word));
  if (mentions('valid email', '@-sign', 'value_error')) return INVALID_EMAIL;
  if (mentions('incorrect', 'unauthorized', 'credentials', 'wrong password'))
    return 'Wrong email or password.';
  if (mentions('already') && mentions('exist', 'register')) return KNOWN_ACCOUNT;
  if (mentions('password') && mentions('short', 'least', '8')) return SHORT_PASSWORD;
  if (mentions('fetch', 'network', 'timeout', 'econn'))
    return "Can't reach the server. Check your internet and try again.";
  return mode === 'login'
    ? "Couldn't sign in. Please try again."
    : "Couldn't create the account. Please try again.";
};

/**
 * The session is read once, at creation: with an access token at hand the form starts at 'verify',
 * otherwise at 'login'.
 */
export const createLegacyForm = () =>
  createStore<LegacyForm>(() => ({
    mode: getAccessToken() ? 'verify' : 'login',
    name: '',
    email: getEmail() ?? '',
    password: '',
    passwordVisible: false,
    busy: false,
    error: '',
    sent: false,
  }));

export type LegacyStore = ReturnType<typeof createLegacyForm>;

const fail = (form: LegacyStore, sentence: string): void =>
  form.setState({ error: sanitizeErrorMessage(sentence) });

/**
 * Hides the password again but leaves `error` alone; legacyMove clears it as well, for moves that
 * should start without an old complaint.
 */
const switchTo = (form: LegacyStore, mode: LegacyMode): void =>
  form.setState({ mode, passwordVisible: false });

export const legacyMove = (form: LegacyStore, mode: LegacyMode): void => {
  switchTo(form, mode);
  form.setState({ error: '' });
};

export const legacySubmit = async (form: LegacyStore, onAuthed: () => void): Promise<void> => {
  const { mode, name, email, password, busy } = form.getState();
  // Nothing is awaited between this check and setting `busy`, so a second click cannot start a
  // second request.
  if (busy) return;
  form.setState({ error: '' });
  if (!isValidEmail(email)) return fail(form, INVALID_EMAIL);
  // Applies to new accounts only: 9 characters are refused, 10 pass. A login sends a password of
  // whatever length.
  if (mode === 'register' && password.length < 10) return fail(form, SHORT_PASSWORD);

  form.setState({ busy: true });
  try {
    const result =
      mode === 'register'
        ? await register(email.trim(), password, name.trim() || (email.split('@')[0] ?? ''), false)
        : await login(email.trim(), password);
    // Only an explicit false asks for verification; a result without the field counts as signed
    // in.
    if (result.email_verified === false) switchTo(form, 'verify');
    else onAuthed();
  } catch (error) {
    // The status decides before the wording does, so a taken address leads to the login fields
    // whatever the server's message says.
    if (mode === 'register' && (error as { status?: number }).status === 409) {
      switchTo(form, 'login');
      fail(form, KNOWN_ACCOUNT);
    } else {
      fail(form, legacySignInErrorText(errorMessage(error), mode));
    }
  }
  form.setState({ busy: false });
};

export const legacySendReset = async (form: LegacyStore): Promise<void> => {
  const { email, busy } = form.getState();
  if (busy) return;
  if (!isValidEmail(email)) return fail(form, INVALID_EMAIL);
  form.setState({ busy: true, error: '' });
  try {
    await forgotPassword(email.trim());
    switchTo(form, 'reset-sent');
  } catch {
    fail(form, 'Could not send the reset email. Please try again.');
  }
  form.setState({ busy: false });
};

export const legacySendVerification = async (form: LegacyStore): Promise<void> => {
  const { email, sent, busy } = form.getState();
  if (!email || sent || busy) return;
  form.setState({ busy: true, error: '' });
  try {
    await resendVerification(email.trim());
    form.setState({ sent: true });
    // While `sent` is true, further calls return at once, so one success blocks resending for 30
    // seconds.
    setTimeout(() => form.setState({ sent: false }), SENT_MS);
  } catch (error) {
    fail(form, legacySignInErrorText(errorMessage(error), 'register'));
  }
  form.setState({ busy: false });
};
