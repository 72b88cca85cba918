/*
 * Carries out the actions that send a password: login, registration and reset, along with finding
 * and filling a saved one. The requests run inside `actions.run`, whose `still` callback tells
 * after each wait whether the action may still touch the form. Login and registration share
 * beginSession, which sends the request, offers to save the password and then finishes the
 * sign-in. A reset opens no session but returns to the password step.
 */
import type { SignInResult } from '../../../common/bridge/sign-in.ts';
import { isValidEmail } from '../../../common/email.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import { accountEmail, moveTo, passwordChangesHands } from './form.ts';
import { finishSignIn, type SignIn } from './sign-in.ts';

const NAME_LENGTH = 80;

/**
 * A failed save only brings up an alert and does not stop the sign-in. `still` is asked again
 * after the dialog, so an abandoned action shows no alert.
 */
const offerToSave = async (
  { service }: SignIn,
  email: string,
  password: string,
  still: StillCurrent,
): Promise<void> => {
  if (!still()) return;
  if (!(await service.offerPasswordSave(email, password)) && still())
    window.alert(
      'Your password choice could not be saved on this computer. You can still sign in.',
    );
};

const wasRejected = (error: unknown): boolean => {
  const { status, message } = error as { status?: number; message?: string };
  return status === 401 || /invalid credentials|wrong password/i.test(message ?? '');
};

const beginSession = (
  signIn: SignIn,
  begin: (email: string, password: string) => Promise<SignInResult>,
): void => {
  const { service, form, actions } = signIn;
  // Read once before the action starts, so that the request and the save offer use the same
  // password even if the form changes meanwhile.
  const { password, step, filledFromSaved } = form.getState();
  const email = accountEmail(form);
  actions.run(async (still) => {
    passwordChangesHands(form);
    let result: SignInResult;
    try {
      result = await begin(email, password);
    } catch (error) {
      // Forgets the stored password only if it was the one sent and the server refused it. A
      // network failure or a mistyped password leaves it in place.
      if (step === 'password' && filledFromSaved && wasRejected(error)) {
        // A failure to forget is swallowed, so the sign-in error thrown below is the one reported.
        await service.forgetPassword(email).catch(() => {});
        if (still())
          form.setState({ password: '', savedPasswordOffered: false, filledFromSaved: false });
      }
      throw error;
    }
    // Comes before finishSignIn, which may hand over to `onAuthed` and so end the screen.
    await offerToSave(signIn, email, password, still);
    await finishSignIn(signIn, result, still, { accept: false });
  });
};

/**
 * `login` is passed on as a bare function and called without its object, so it must not rely on
 * `this`.
 */
export const submitLogin = (signIn: SignIn): void => beginSession(signIn, signIn.service.login);

export const submitRegistration = (signIn: SignIn): void =>
  beginSession(signIn, (email, password) => {
    const name = (email.split('@')[0] ?? '').slice(0, NAME_LENGTH);
    return signIn.service.register(email, password, name, false);
  });

export const submitNewPassword = (signIn: SignIn): void => {
  const { service, form, actions } = signIn;
  const { password, codeFlow } = form.getState();
  const email = accountEmail(form);
  actions.run(async (still) => {
    passwordChangesHands(form);
    await service.resetPassword(codeFlow?.resetToken ?? '', password);
    await offerToSave(signIn, email, password, still);
    if (!still()) return;
    moveTo(form, 'password');
    form.setState({ notice: 'Your password has been reset. You can log in now.' });
  });
};

/** Shows "Use saved password" where this computer keeps one for the account. */
export const lookForSavedPassword = async ({ service, form }: SignIn): Promise<void> => {
  // Runs outside `actions.run` and leaves the fields usable, so the user may type or move on
  // during the two waits. The answer counts only if step, address and password generation are
  // still those of this snapshot.
  const asked = form.getState();
  if (!isValidEmail(asked.email) || !(await service.passwordSavingAvailable())) return;
  const { saved } = await service.passwordStatus(accountEmail(form));
  const now = form.getState();
  const sameQuestion =
    now.step === asked.step &&
    now.email === asked.email &&
    now.passwordGeneration === asked.passwordGeneration;
  if (saved && sameQuestion && !now.busy) form.setState({ savedPasswordOffered: true });
};

export const fillSavedPassword = ({ service, form, actions }: SignIn): void => {
  const email = accountEmail(form);
  const { passwordGeneration } = form.getState();
  actions.run(async (still) => {
    const saved = await service.loadPassword(email);
    const untouched = form.getState().passwordGeneration === passwordGeneration;
    // Letter case in the address is ignored. A missing saved password gives undefined, which never
    // equals the address, so it ends here too.
    if (saved?.email.toLowerCase() !== email.toLowerCase() || !still() || !untouched) return;
    form.setState({ password: saved.password, passwordVisible: false, filledFromSaved: true });
  });
};
