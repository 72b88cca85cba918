/*
 * Draws the steps that ask for an e-mail address: the entry step, which also serves as
 * 'signup-email', and the request for a password reset. The address lives in the form store, so it
 * survives a move between them. What the entry step offers follows from the options loaded into
 * that store.
 */
import { desktopBridge, settings } from '../../bridge.ts';
import { AuthIcon } from './auth-icon.tsx';
import { signInWithBrowser } from './browser.ts';
import { useForm, useSignIn } from './context.ts';
import { EmailField } from './fields.tsx';
import { moveTo } from './form.ts';
import { Back, Continue, Heading, Or, StepError, TextButton, WaitingButton } from './parts.tsx';

/**
 * The first item of a pair is the key looked up in the options, the icon name and the argument for
 * signInWithBrowser; the second is the text shown.
 */
const providers = [
  ['google', 'Google'],
  ['apple', 'Apple'],
] as const;

const AccountEmail = () => {
  const { form } = useSignIn();
  const email = useForm((state) => state.email);
  const busy = useForm((state) => state.busy);
  return (
    <EmailField
      autoComplete="username"
      maxLength={320}
      value={email}
      disabled={busy}
      onType={(text) => form.setState({ email: text })}
    />
  );
};

const ProviderButtons = () => {
  const signIn = useSignIn();
  const options = useForm((form) => form.options);
  const offered = providers.filter(([provider]) => options[provider]);
  // Returning early also drops the divider, which would otherwise separate nothing.
  if (offered.length === 0) return null;
  return (
    <>
      {offered.map(([provider, name]) => (
        <WaitingButton key={provider} onClick={() => signInWithBrowser(signIn, provider)}>
          <AuthIcon name={provider} />
          Continue with {name}
        </WaitingButton>
      ))}
      <Or />
    </>
  );
};

const WebLink = ({ address, children }: { address: string; children: string }) => (
  <a
    href={address}
    onClick={(event) => {
      // Stops the app window from loading the page itself; the bridge opens the address outside.
      // Without a bridge the click does nothing.
      event.preventDefault();
      desktopBridge()?.openExternal(address);
    }}
  >
    {children}
  </a>
);

const Terms = () => {
  const { termsUrl, privacyUrl } = settings();
  return (
    <p className="auth-caption">
      By continuing, you agree to our <WebLink address={termsUrl}>Terms</WebLink> and{' '}
      <WebLink address={privacyUrl}>Privacy Policy</WebLink>.
    </p>
  );
};

export const EntryStep = () => {
  const { form } = useSignIn();
  const step = useForm((state) => state.step);
  const optionsLoaded = useForm((state) => state.optionsLoaded);
  // With e-mail codes on offer, the switch between logging in and signing up is left out. Before
  // the options are loaded the defaults apply, so no provider button shows and Continue stays
  // disabled.
  const { email_code, google, apple } = useForm((state) => state.options);
  const signingUp = step === 'signup-email';
  return (
    <>
      <Heading title="Log in or sign up" />
      <ProviderButtons />
      <AccountEmail />
      <StepError />
      <Continue disabled={!optionsLoaded} />
      {optionsLoaded && !email_code && (
        <p className="auth-line">
          {signingUp ? 'Already have an account?' : "Don't have an account?"}{' '}
          <TextButton onClick={() => moveTo(form, signingUp ? 'entry' : 'signup-email')}>
            {signingUp ? 'Log in' : 'Sign up'}
          </TextButton>
        </p>
      )}
      {(email_code || google || apple) && <Terms />}
    </>
  );
};

export const ForgotStep = () => (
  <>
    <Heading title="Reset password">Enter your email to reset your password.</Heading>
    <AccountEmail />
    <StepError />
    <Continue />
    <Back to="password" />
  </>
);
