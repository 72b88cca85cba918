import { accountEmail, moveTo, showStep, waitToResend } from './form.ts';
import type { SignIn } from './sign-in.ts';

export const VERIFICATION_CHECK_MS = 3000;

export const sendResetLink = ({ service, form, actions }: SignIn): Promise<void> =>
  actions.run(async (still) => {
    await service.forgotPassword(accountEmail(form));
    if (!still()) return;
    waitToResend(form);
    showStep(form, 'reset-sent');
  });

/** Sends the mail of the present step once more. */
export const sendMailAgain = ({ service, form, actions }: SignIn): Promise<void> =>
  actions.run(async (still) => {
    const send =
      form.getState().step === 'verify' ? service.resendVerification : service.forgotPassword;
    await send(accountEmail(form));
    if (!still()) return;
    waitToResend(form);
    form.setState({ notice: 'Email sent.' });
  });

export const chooseDifferentAccount = ({ service, form, actions }: SignIn): Promise<void> =>
  actions.run(async (still) => {
    await service.logout();
    if (!still()) return;
    form.setState({ email: '' });
    moveTo(form, 'entry');
  });

/** Asks until the link in the mail has been opened, also when the user comes back from the mail. */
export const watchVerification = (
  {
    getVerificationStatus,
    getAccessToken,
  }: Pick<SignIn['service'], 'getVerificationStatus' | 'getAccessToken'>,
  onVerified: () => void,
  everyMs: number,
): (() => void) => {
  let watching = true;
  let asking = false;

  const ask = async () => {
    if (asking) return;
    asking = true;
    const status = await getVerificationStatus().catch(() => null);
    asking = false;
    // A log-out may have begun while the question was on its way.
    if (watching && status?.verified === true && getAccessToken()) {
      stop();
      onVerified();
    }
  };

  const stop = () => {
    watching = false;
    clearInterval(timer);
    window.removeEventListener('focus', ask);
  };

  const timer = setInterval(ask, everyMs);
  window.addEventListener('focus', ask);
  ask();
  return stop;
};
