/*
 * Renders the steps in which a password is typed: logging in, creating an account and setting a
 * new password after a reset. The fields write to the shared form state and Continue submits the
 * form around the step, so the components here start no login or registration themselves. The two
 * steps that set a password share ChoosePassword and differ in heading and in where Back leads.
 */
import { useEffect } from 'react';
import { sendCode } from './codes.ts';
import { useForm, useSignIn } from './context.ts';
import { ShowPassword, TextField } from './fields.tsx';
import { moveTo, typePassword } from './form.ts';
import {
  Back,
  Continue,
  Heading,
  Or,
  StepError,
  StepNotice,
  TextButton,
  WaitingButton,
} from './parts.tsx';
import { fillSavedPassword, lookForSavedPassword } from './passwords.ts';

const useAccountEmail = () => useForm((form) => form.email.trim());

/** With it a password manager knows whose password is typed. */
const HiddenUserName = () => (
  <input
    name="username"
    autoComplete="username"
    readOnly
    hidden
    tabIndex={-1}
    value={useAccountEmail()}
  />
);

/**
 * `isNew` changes the label and the autocomplete hint, which tells a password manager whether to
 * suggest a fresh password or fill in a stored one. Typing goes through typePassword instead of a
 * bare setState, because fillSavedPassword must notice text entered while it loads.
 */
const PasswordField = ({ isNew }: { isNew?: boolean }) => {
  const { form } = useSignIn();
  const password = useForm((state) => state.password);
  const visible = useForm((state) => state.passwordVisible);
  const busy = useForm((state) => state.busy);
  return (
    <TextField
      label={isNew ? 'New password' : 'Password'}
      icon="lock"
      name="password"
      type={visible ? 'text' : 'password'}
      autoComplete={isNew ? 'new-password' : 'current-password'}
      maxLength={128}
      value={password}
      disabled={busy}
      onType={(text) => typePassword(form, text)}
      after={
        <ShowPassword
          visible={visible}
          disabled={busy}
          onToggle={() => form.setState({ passwordVisible: !visible })}
        />
      }
    />
  );
};

/**
 * Follows the same `passwordVisible` as PasswordField, so the one toggle there shows or hides both
 * entries. A mismatch is not reported while typing; complaintAbout compares the two.
 */
const ConfirmationField = () => {
  const { form } = useSignIn();
  const confirmation = useForm((state) => state.confirmation);
  const visible = useForm((state) => state.passwordVisible);
  const busy = useForm((state) => state.busy);
  return (
    <TextField
      label="Re-enter new password"
      icon="lock"
      name="confirm-password"
      type={visible ? 'text' : 'password'}
      autoComplete="new-password"
      maxLength={128}
      value={confirmation}
      disabled={busy}
      onType={(text) => form.setState({ confirmation: text })}
    />
  );
};

export const PasswordStep = () => {
  const signIn = useSignIn();
  const codesOffered = useForm((form) => form.options.email_code);
  const savedPasswordOffered = useForm((form) => form.savedPasswordOffered);
  // Only finds out whether a saved password exists. The password itself is not loaded until the
  // user clicks "Use saved password".
  useEffect(() => {
    lookForSavedPassword(signIn);
  }, [signIn]);
  return (
    <>
      <Heading title="Enter your password">{useAccountEmail()}</Heading>
      <HiddenUserName />
      <PasswordField />
      <div className="auth-row">
        <TextButton onClick={() => moveTo(signIn.form, 'forgot')}>Forgot your password?</TextButton>
        {savedPasswordOffered && (
          <TextButton onClick={() => fillSavedPassword(signIn)}>Use saved password</TextButton>
        )}
      </div>
      <StepError />
      <Continue />
      {codesOffered && (
        <>
          <Or />
          <WaitingButton onClick={() => sendCode(signIn)}>
            Log in with a one-time code
          </WaitingButton>
        </>
      )}
      <StepNotice />
      <Back to="entry" />
    </>
  );
};

/**
 * Does not know which of its two steps it serves: submitting takes that from `step` in the form.
 */
const ChoosePassword = () => (
  <>
    <HiddenUserName />
    <PasswordField isNew />
    <ConfirmationField />
    <StepError />
    <Continue />
  </>
);

export const CreatePasswordStep = () => (
  <>
    <Heading title="Create your password">{useAccountEmail()}</Heading>
    <ChoosePassword />
    <Back to="signup-email" />
  </>
);

export const NewPasswordStep = () => (
  <>
    <Heading title="Reset your password">Enter a new password below.</Heading>
    <ChoosePassword />
    <Back to="forgot" />
  </>
);
