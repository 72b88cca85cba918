/*
 * Shows the screens for signing in through the system's browser: waiting, finishing and failed.
 * The buttons hand over to the functions in `browser.ts`, and the provider to try again comes from
 * the form's state.
 */
import { Button } from '../../kit/controls.tsx';
import { cancelBrowserSignIn, signInWithBrowser } from './browser.ts';
import { useForm, useSignIn } from './context.ts';
import { Back, Heading, StepError, WaitingButton } from './parts.tsx';

const SigningIn = () => (
  <>
    <Heading title="Signing in…">Tovix will open when you’re signed in.</Heading>
    <div className="auth-wait" role="status" aria-label="Signing in">
      <span className="ui-spinner" />
    </div>
  </>
);

export const SocialStep = () => {
  const signIn = useSignIn();
  return (
    <>
      <SigningIn />
      <Button size="large" onClick={() => cancelBrowserSignIn(signIn)}>
        Cancel
      </Button>
    </>
  );
};

/**
 * The same picture as while waiting, but without the Cancel button that `SocialStep` adds.
 */
export const FinishingStep = SigningIn;

export const SocialErrorStep = () => {
  const signIn = useSignIn();
  const provider = useForm((form) => form.provider);
  // The provider may be unset, in which case a click on "Try again" does nothing.
  return (
    <>
      <Heading title="Unable to sign in" />
      <StepError />
      <WaitingButton kind="primary" onClick={() => provider && signInWithBrowser(signIn, provider)}>
        Try again
      </WaitingButton>
      <Back to="entry" />
    </>
  );
};
