/*
 * Sends, resends and submits e-mail codes. Sending leaves a codeFlow in the form, which the other
 * two need and without which they do nothing.
 */
import type { CodePurpose } from './client.ts';
import { accountEmail, moveTo, showStep, waitToResend } from './form.ts';
import { finishSignIn, type SignIn } from './sign-in.ts';

export const sendCode = (
  { service, form, actions }: SignIn,
  purpose: CodePurpose = 'signin',
  destination = accountEmail(form),
): Promise<void> =>
  actions.run(async (still) => {
    const flow = await service.startCode('email', destination, purpose);
    if (!still()) return;
    form.setState({ codeFlow: { ...flow, channel: 'email', destination, purpose }, code: '' });
    // Zero becomes undefined too, so that waitToResend falls back to its 30 seconds instead of
    // allowing a resend at once.
    waitToResend(form, flow.resend_after || undefined);
    showStep(form, 'code');
  });

export const sendCodeAgain = (signIn: SignIn): void => {
  const { codeFlow } = signIn.form.getState();
  if (codeFlow) sendCode(signIn, codeFlow.purpose, codeFlow.destination);
};

export const submitCode = (signIn: SignIn): void => {
  const { service, form, actions } = signIn;
  const { codeFlow, code } = form.getState();
  if (!codeFlow) return;
  actions.run(async (still) => {
    if (codeFlow.purpose === 'signin') {
      const result = await service.completeCode(codeFlow.flow_id, code);
      return finishSignIn(signIn, result, still, { accept: true });
    }
    const { reset_token } = await service.verifyResetCode(codeFlow.flow_id, code);
    if (!still()) return;
    // The token is stored inside codeFlow because moveTo clears the typed code and password but
    // leaves codeFlow alone.
    form.setState({ codeFlow: { ...codeFlow, resetToken: reset_token } });
    moveTo(form, 'new-password');
  });
};
