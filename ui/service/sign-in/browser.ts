/*
 * Runs a sign-in that takes place in the browser. The form shows the waiting step, the service's
 * social call brings a result, and finishSignIn takes it over; the step reached is then handed to
 * activate. The run's still check decides whether a late result or error may touch the form.
 */
import type { BrowserProvider } from '../../../common/bridge/sign-in.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import type { ShownStep } from './auth-step.ts';
import { signInErrorText } from './error-text.ts';
import { moveTo, showStep } from './form.ts';
import { finishSignIn, type SignIn } from './sign-in.ts';

/** Answers what the page shows in the end; null when the attempt was given up meanwhile. */
const runAttempt = async (
  signIn: SignIn,
  provider: BrowserProvider,
  still: StillCurrent,
): Promise<ShownStep | null> => {
  const { service, form } = signIn;
  try {
    const result = await service.social(provider);
    if (!still()) return null;
    showStep(form, 'finishing');
    signIn.browserResultArrived = true;
    if (!(await finishSignIn(signIn, result, still, { accept: true }))) return null;
    // Only an explicit false leads to 'verify'; a result without the field goes to 'editor'.
    return result.email_verified === false ? 'verify' : 'editor';
  } catch (error) {
    if (!still()) return null;
    signIn.browserResultArrived = false;
    // A cancelled attempt goes back to the entry step without an error, since moveTo clears it.
    if ((error as { code?: string }).code === 'AUTH_CANCELLED') {
      moveTo(form, 'entry');
      return 'entry';
    }
    showStep(form, 'social-error');
    form.setState({ error: signInErrorText(error) });
    return 'social-error';
  }
};

export const signInWithBrowser = (signIn: SignIn, provider: BrowserProvider): void => {
  const { service, form, actions } = signIn;
  if (form.getState().busy) return;
  signIn.browserResultArrived = false;
  form.setState({ provider });
  showStep(form, 'social');
  actions.run(async (still) => {
    const shown = await runAttempt(signIn, provider, still);
    if (shown) await service.activate(shown);
  });
};

export const cancelBrowserSignIn = ({ service, form, actions }: SignIn): void => {
  // The run is abandoned before the pending call is cancelled.
  actions.abandon();
  moveTo(form, 'entry');
  service.cancelSocial().catch(() => {});
};
