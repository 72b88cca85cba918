import { type ComponentType, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { keepFromBelow } from '../../kit/keep-from-below.ts';
import { AuthFrame, FormCard } from './auth-frame.tsx';
import { FinishingStep, SocialErrorStep, SocialStep } from './browser-steps.tsx';
import { CodeStep } from './code-step.tsx';
import { SignInContext } from './context.ts';
import { EntryStep, ForgotStep } from './email-steps.tsx';
import type { Step } from './form.ts';
import { ResetSentStep, VerifyStep } from './mail-steps.tsx';
import { CreatePasswordStep, NewPasswordStep, PasswordStep } from './password-steps.tsx';
import { createSignIn, openScreen, type SignInService } from './sign-in.ts';
import { submit } from './submit.ts';

const steps: Record<Step, ComponentType> = {
  entry: EntryStep,
  'signup-email': EntryStep,
  password: PasswordStep,
  'create-password': CreatePasswordStep,
  'new-password': NewPasswordStep,
  forgot: ForgotStep,
  'reset-sent': ResetSentStep,
  code: CodeStep,
  verify: VerifyStep,
  social: SocialStep,
  finishing: FinishingStep,
  'social-error': SocialErrorStep,
};

const focusFirstField = (card: HTMLFormElement | null) =>
  card
    ?.querySelector<HTMLInputElement>('input:not([hidden]):not(:disabled)')
    ?.focus({ preventScroll: true });

/** Keeps the keyboard in the card: a new step, or an action that switched the fields off, takes it. */
const useFirstField = (step: Step, busy: boolean) => {
  const card = useRef<HTMLFormElement>(null);
  const focusedStep = useRef<Step>(null);
  // Before the paint: what is typed at once must not be lost.
  useLayoutEffect(() => {
    const held = focusedStep.current === step && card.current?.contains(document.activeElement);
    if (busy || held) return;
    // The second half of a double-click would take the focus out of the field again.
    keepFromBelow();
    focusedStep.current = step;
    focusFirstField(card.current);
  }, [step, busy]);
  return card;
};

interface Props {
  service: SignInService;
  onAuthed: () => void;
}

export const SignInScreen = ({ service, onAuthed }: Props) => {
  const latest = useRef(onAuthed);
  useEffect(() => {
    latest.current = onAuthed;
  });
  const [signIn] = useState(() => createSignIn(service, () => latest.current()));
  useEffect(() => openScreen(signIn), [signIn]);

  const step = useStore(signIn.form, (form) => form.step);
  const busy = useStore(signIn.form, (form) => form.busy);
  const card = useFirstField(step, busy);
  const StepView = steps[step];

  const send = () => {
    submit(signIn);
    // What was refused at once can be typed anew, also after a click on the button.
    const { error } = signIn.form.getState();
    if (error && !(document.activeElement instanceof HTMLInputElement))
      focusFirstField(card.current);
  };

  return (
    <SignInContext value={signIn}>
      <AuthFrame step={step}>
        <FormCard ref={card} busy={busy} onSubmit={send}>
          <div key={step} className="auth-content">
            <StepView />
          </div>
        </FormCard>
      </AuthFrame>
    </SignInContext>
  );
};
