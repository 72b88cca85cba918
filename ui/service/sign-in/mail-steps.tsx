/*
 * Renders the two steps that wait for the user to open a link from an e-mail, one for a password
 * reset and one for verifying the address. Both resend through sendMailAgain, which picks the mail
 * by the form's current step.
 */
import { useEffect } from 'react';
import { useForm, useSignIn } from './context.ts';
import {
  chooseDifferentAccount,
  sendMailAgain,
  VERIFICATION_CHECK_MS,
  watchVerification,
} from './mail-links.ts';
import { Back, Heading, ResendMail, StepError, StepNotice, TextButton } from './parts.tsx';

export const ResetSentStep = () => {
  const signIn = useSignIn();
  const email = useForm((form) => form.email.trim());
  return (
    <>
      <Heading title="Check your email">{`We sent password reset instructions to ${email}.`}</Heading>
      <StepError />
      <ResendMail onClick={() => sendMailAgain(signIn)} />
      <StepNotice />
      <Back to="password" />
    </>
  );
};

export const VerifyStep = () => {
  const signIn = useSignIn();
  const email = useForm((form) => form.email) || 'your email';
  // The effect returns the stop function of watchVerification, so React ends the polling and the
  // focus listener when the step unmounts.
  useEffect(
    () => watchVerification(signIn.service, () => signIn.onAuthed(), VERIFICATION_CHECK_MS),
    [signIn],
  );
  return (
    <>
      <Heading title="Check your email">
        {`Open the verification link sent to ${email}, then return to Tovix.`}
      </Heading>
      <StepError />
      <ResendMail onClick={() => sendMailAgain(signIn)} />
      <StepNotice />
      <div className="auth-back">
        <TextButton onClick={() => chooseDifferentAccount(signIn)}>
          Use a different account
        </TextButton>
      </div>
    </>
  );
};
