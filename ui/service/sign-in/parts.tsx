/*
 * Supplies the headings, messages and buttons that the sign-in steps are built from. The buttons
 * read `busy` from the form themselves, so a step passes only its own reason for disabling one.
 */
import { ArrowLeft } from 'lucide-react';
import type { ButtonHTMLAttributes, ReactNode } from 'react';
import { Button } from '../../kit/controls.tsx';
import { Logo } from '../logo/logo.tsx';
import { useForm, useSecondsToResend, useSignIn } from './context.ts';
import { ErrorLine, Notice } from './fields.tsx';
import { moveTo, type Step } from './form.ts';

/** What several steps of the sign-in screen are made of. */

export const Heading = ({ title, children }: { title: string; children?: ReactNode }) => (
  <header className="auth-heading">
    <div className="auth-logo">
      <Logo />
    </div>
    <h1 className="ui-title">{title}</h1>
    {children && <p>{children}</p>}
  </header>
);

export const StepError = () => <ErrorLine>{useForm((form) => form.error)}</ErrorLine>;
export const StepNotice = () => <Notice>{useForm((form) => form.notice)}</Notice>;

/** Waits while an action runs, as every button does. */
export const WaitingButton = ({
  disabled,
  ...rest
}: ButtonHTMLAttributes<HTMLButtonElement> & { kind?: 'primary' | 'quiet' }) => {
  const busy = useForm((form) => form.busy);
  // `disabled` is taken out of the props before the spread; left in `rest`, a passed
  // `disabled={false}` would override the combined value and enable the button during an action.
  return <Button size="large" disabled={busy || disabled} {...rest} />;
};

/**
 * Has no click handler: being of type submit, it sends the form around it.
 */
export const Continue = ({ disabled }: { disabled?: boolean }) => {
  const busy = useForm((form) => form.busy);
  return (
    <WaitingButton type="submit" kind="primary" disabled={disabled}>
      {busy && <span className="ui-spinner" aria-hidden="true" />}
      Continue
    </WaitingButton>
  );
};

export const TextButton = ({
  disabled,
  ...rest
}: Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'type' | 'className'>) => {
  const busy = useForm((form) => form.busy);
  // Inside a form a button submits by default; the fixed type prevents that, and the props type
  // keeps callers from changing it.
  return <button type="button" className="auth-link" disabled={busy || disabled} {...rest} />;
};

/**
 * Two waits add up here: the countdown must reach 0 and no action may be running.
 */
export const ResendMail = ({ onClick }: { onClick: () => void }) => (
  <WaitingButton kind="primary" disabled={useSecondsToResend() > 0} onClick={onClick}>
    Resend email
  </WaitingButton>
);

export const Or = () => (
  <div className="auth-or" aria-hidden="true">
    OR
  </div>
);

export const Back = ({ to }: { to: Step }) => {
  const { form } = useSignIn();
  return (
    <div className="auth-back">
      <TextButton onClick={() => moveTo(form, to)}>
        <ArrowLeft aria-hidden="true" />
        Back
      </TextButton>
    </div>
  );
};
