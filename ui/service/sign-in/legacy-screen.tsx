/*
 * Draws the older sign-in screen as a set of cards, of which the mode in one form store selects
 * the one shown. The cards write typed text into that store and leave the calls to the functions
 * of legacy.ts, which receive the same store. As the store belongs to the screen and not to a
 * card, the e-mail address typed in one card is there in the next. Login, registration and
 * verification are given onAuthed to pass on; the two reset cards lead back to login instead.
 */
import { MailOpen } from 'lucide-react';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { getVerificationStatus } from '../account.ts';
import { getAccessToken } from '../session.ts';
import { AuthFrame, FormCard } from './auth-frame.tsx';
import { EmailField, ShowPassword, TextField } from './fields.tsx';
import {
  createLegacyForm,
  type LegacyMode,
  type LegacyStore,
  legacyMove,
  legacySendReset,
  legacySendVerification,
  legacySubmit,
} from './legacy.ts';
import { watchVerification } from './mail-links.ts';
import { Heading } from './parts.tsx';

/**
 * Handed to watchVerification as its interval, in milliseconds.
 */
const VERIFICATION_CHECK_MS = 2500;

interface Props {
  form: LegacyStore;
  onAuthed: () => void;
}

/** The text gives way to a spinner while a call runs. */
const BusyButton = ({
  busy,
  submits,
  disabled,
  onClick,
  children,
}: {
  busy: boolean;
  /**
   * Makes it the submit button of the surrounding form, which then also reacts to Enter in a
   * field; otherwise onClick does the work.
   */
  submits?: boolean;
  /**
   * Adds to busy, which disables the button by itself, so a second press cannot start another
   * call.
   */
  disabled?: boolean;
  onClick?: () => void;
  /**
   * Must be a plain string, because it also becomes the spinner's label and keeps the button's
   * name readable while the text is gone.
   */
  children: string;
}) => (
  <Button
    type={submits ? 'submit' : 'button'}
    kind="primary"
    size="large"
    disabled={busy || disabled}
    onClick={onClick}
  >
    {busy ? <span className="ui-spinner" role="status" aria-label={children} /> : children}
  </Button>
);

/**
 * The explicit button type matters: inside a form a button submits by default, and changing cards
 * would then send the form.
 */
const Move = ({ form, to, children }: { form: LegacyStore; to: LegacyMode; children: string }) => (
  <button type="button" className="auth-link" onClick={() => legacyMove(form, to)}>
    {children}
  </button>
);

/**
 * Stays in the page with an empty text, so that a later error is a change within an existing
 * status region.
 */
const Status = ({ form }: { form: LegacyStore }) => {
  const error = useStore(form, (state) => state.error);
  return (
    <p className="auth-status" role="status">
      {error}
    </p>
  );
};

const LegacyEmail = ({ form }: { form: LegacyStore }) => (
  <EmailField
    autoComplete="email"
    value={useStore(form, (state) => state.email)}
    onType={(email) => form.setState({ email })}
  />
);

/**
 * The minimum of 10 applies to new passwords only; at login the field sets no minimum, so an
 * older, shorter password can still be typed. The autocomplete value tells password managers
 * whether to fill a saved password or suggest one.
 */
const LegacyPassword = ({ form, isNew }: { form: LegacyStore; isNew: boolean }) => {
  // Read without a selector, so the field renders again on any change of the store.
  const { password, passwordVisible } = useStore(form);
  return (
    <TextField
      label="Password"
      icon="lock"
      type={passwordVisible ? 'text' : 'password'}
      autoComplete={isNew ? 'new-password' : 'current-password'}
      minLength={isNew ? 10 : undefined}
      value={password}
      onType={(text) => form.setState({ password: text })}
      after={
        password && (
          <ShowPassword
            visible={passwordVisible}
            onToggle={() => form.setState({ passwordVisible: !passwordVisible })}
          />
        )
      }
    />
  );
};

/**
 * The form's submit event starts the login, and the same busy flag goes to the card and its
 * button.
 */
const LoginCard = ({ form, onAuthed }: Props) => {
  const { busy } = useStore(form);
  return (
    <FormCard busy={busy} onSubmit={() => legacySubmit(form, onAuthed)}>
      <div className="auth-content">
        <Heading title="Welcome">Log in to Tovix to continue</Heading>
        <LegacyEmail form={form} />
        <LegacyPassword form={form} isNew={false} />
        <div className="auth-row">
          <Move form={form} to="forgot">
            Forgot your password?
          </Move>
        </div>
        <BusyButton submits busy={busy}>
          Continue
        </BusyButton>
        <Status form={form} />
        <p className="auth-line">
          Don't have an account?{' '}
          <Move form={form} to="register">
            Sign up
          </Move>
        </p>
      </div>
    </FormCard>
  );
};

/**
 * Calls the same legacySubmit as the login card, without saying which is meant; the store it
 * passes holds the mode that tells them apart. The name field exists only here.
 */
const RegisterCard = ({ form, onAuthed }: Props) => {
  const { busy, name } = useStore(form);
  return (
    <FormCard busy={busy} onSubmit={() => legacySubmit(form, onAuthed)}>
      <div className="auth-content">
        <Heading title="Welcome">Sign up to Tovix to continue</Heading>
        <TextField
          label="Name"
          icon="person"
          autoComplete="name"
          value={name}
          onType={(text) => form.setState({ name: text })}
        />
        <LegacyEmail form={form} />
        <LegacyPassword form={form} isNew />
        <BusyButton submits busy={busy}>
          Sign up
        </BusyButton>
        <Status form={form} />
        <p className="auth-line">
          Already have an account?{' '}
          <Move form={form} to="login">
            Sign in
          </Move>
        </p>
      </div>
    </FormCard>
  );
};

/** Ends both cards of the password reset. */
const ResetFooter = ({ form }: { form: LegacyStore }) => (
  <>
    <Status form={form} />
    <Move form={form} to="login">
      Back to Log in
    </Move>
  </>
);

const ForgotCard = ({
  form,
  onHeight,
}: {
  form: LegacyStore;
  /**
   * Reports the card's height at the moment of sending, for use as the minimum height of the card
   * that follows.
   */
  onHeight: (height: number) => void;
}) => {
  const { busy } = useStore(form);
  const card = useRef<HTMLFormElement>(null);
  const submit = () => {
    // Measured before the request starts, while this card is surely still in the page; once the
    // mode changes, the element is gone and there is nothing left to measure.
    if (card.current) onHeight(card.current.offsetHeight);
    legacySendReset(form);
  };
  return (
    <FormCard ref={card} kind="auth-reset" busy={busy} onSubmit={submit}>
      <div className="auth-content">
        <Heading title="Forgot your password?">
          Enter your email address and we will send you instructions to reset your password.
        </Heading>
        <LegacyEmail form={form} />
        <BusyButton submits busy={busy}>
          Continue
        </BusyButton>
        <ResetFooter form={form} />
      </div>
    </FormCard>
  );
};

/**
 * The minimum height comes from the forgot card, so the frame does not shrink when one replaces
 * the other. It is undefined if nothing was measured, and the card then takes its natural height.
 */
const ResetSentCard = ({ form, minHeight }: { form: LegacyStore; minHeight?: number }) => {
  // The address is still the one typed in the forgot card, and Resend uses the same store, so it
  // need not be typed again.
  const { busy, email } = useStore(form);
  return (
    <div className="auth-card" style={{ minHeight }}>
      <div className="auth-content">
        <header className="auth-heading">
          <MailOpen className="auth-envelope" aria-hidden="true" />
          <h1 className="ui-title">Check your email</h1>
          <p>
            Please check the email address {email.trim()} for instructions to reset your password.
          </p>
        </header>
        <BusyButton busy={busy} onClick={() => legacySendReset(form)}>
          Resend email
        </BusyButton>
        <ResetFooter form={form} />
      </div>
    </div>
  );
};

/**
 * Waits for the user to open the link from the e-mail. The watcher runs as long as the card is
 * shown, and the button merely asks for another message.
 */
const VerifyCard = ({ form, onAuthed }: Props) => {
  // Once sent is set, the button is disabled and its label says so.
  const { busy, email, sent } = useStore(form);
  // Lets the watcher call the latest onAuthed although the effect runs just once; as a dependency,
  // a new callback from the parent would restart the watch.
  const enter = useEffectEvent(onAuthed);
  // The arrow returns what watchVerification gives back, so React takes it as the cleanup for when
  // the card goes away. Putting braces around the body without a return would lose that.
  useEffect(
    () =>
      watchVerification(
        { getVerificationStatus, getAccessToken },
        () => enter(),
        VERIFICATION_CHECK_MS,
      ),
    [],
  );
  return (
    <div className="auth-card">
      <div className="auth-content">
        <Heading title="Check your email">
          We sent a verification link to <b>{email || 'your email'}</b>. Open the link, then return
          to Tovix. We’ll continue automatically.
        </Heading>
        <Status form={form} />
        <BusyButton busy={busy} disabled={sent} onClick={() => legacySendVerification(form)}>
          {sent ? 'Email sent' : 'Send again'}
        </BusyButton>
        <Move form={form} to="login">
          Use a different account
        </Move>
      </div>
    </div>
  );
};

export const LegacySignInScreen = ({ onAuthed }: { onAuthed: () => void }) => {
  // The function itself is passed, not its result, so React creates the store on mount and not on
  // each render.
  const [form] = useState(createLegacyForm);
  // Kept here because the forgot card that measures it is gone by the time the next card needs it.
  const [forgotHeight, setForgotHeight] = useState<number>();
  const mode = useStore(form, (state) => state.mode);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each card takes the keyboard once
  useLayoutEffect(() => {
    // Runs after the new card is in the page but before it is painted. Cards without an input,
    // such as the one after a reset request, leave the focus alone, and preventScroll keeps the
    // page from jumping.
    document.querySelector<HTMLInputElement>('.auth-card input')?.focus({ preventScroll: true });
  }, [mode]);
  return (
    <AuthFrame>
      {mode === 'login' && <LoginCard form={form} onAuthed={onAuthed} />}
      {mode === 'register' && <RegisterCard form={form} onAuthed={onAuthed} />}
      {mode === 'forgot' && <ForgotCard form={form} onHeight={setForgotHeight} />}
      {mode === 'reset-sent' && <ResetSentCard form={form} minHeight={forgotHeight} />}
      {mode === 'verify' && <VerifyCard form={form} onAuthed={onAuthed} />}
    </AuthFrame>
  );
};
