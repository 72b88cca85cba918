/*
 * Checks the sign-in form and starts the work of its current step. `submit` takes one snapshot of
 * the form, stores what `complaintAbout` says of it and, when that is empty, calls the step's
 * entry in a table. With e-mail codes on offer the e-mail steps send a code; otherwise they move
 * on to a password step or send a reset link.
 */
import { isValidEmail } from '../../../common/email.ts';
import { sendCode, submitCode } from './codes.ts';
import { moveTo, type SignInForm, type Step } from './form.ts';
import { sendResetLink } from './mail-links.ts';
import { submitLogin, submitNewPassword, submitRegistration } from './passwords.ts';
import type { SignIn } from './sign-in.ts';

const WITH_EMAIL: Step[] = ['entry', 'signup-email', 'password', 'create-password', 'forgot'];
const WITH_PASSWORD: Step[] = ['password', 'create-password', 'new-password'];

/** What keeps the form from being sent; empty when nothing does. */
export const complaintAbout = (form: SignInForm): string => {
  const { step, email, code, password, confirmation } = form;
  if (WITH_EMAIL.includes(step) && !isValidEmail(email))
    return 'Please enter a valid email address.';
  if (step === 'code' && code.length !== 6) return 'Enter the 6-digit code.';
  if (!WITH_PASSWORD.includes(step)) return '';
  if (!password) return 'Enter your password.';
  // Signing in asks only that a password is there; length and match matter where a new one is
  // chosen.
  if (step === 'password') return '';
  if (password.length < 10) return 'Use at least 10 characters for your password.';
  return password === confirmation ? '' : 'Your passwords do not match. Please try again.';
};

const codesOffered = ({ form }: SignIn) => form.getState().options.email_code;

const sendCodeOrAsk = (passwordStep: Step) => (signIn: SignIn) =>
  codesOffered(signIn) ? sendCode(signIn) : moveTo(signIn.form, passwordStep);

const submitted: Partial<Record<Step, (signIn: SignIn) => unknown>> = {
  entry: sendCodeOrAsk('password'),
  'signup-email': sendCodeOrAsk('create-password'),
  password: submitLogin,
  'create-password': submitRegistration,
  'new-password': submitNewPassword,
  forgot: (signIn) => (codesOffered(signIn) ? sendCode(signIn, 'reset') : sendResetLink(signIn)),
  code: submitCode,
};

export const submit = (signIn: SignIn): void => {
  const form = signIn.form.getState();
  if (form.busy) return;
  const error = complaintAbout(form);
  // An empty complaint is stored too, so that the one from an earlier try goes away.
  signIn.form.setState({ error });
  if (!error) submitted[form.step]?.(signIn);
};
