/*
 * Shows the step where the e-mailed code is typed, for signing in as well as for resetting a
 * password. All parts read the same form store, and the purpose held in codeFlow decides whether
 * the password alternative appears and where Back leads.
 */
import { sendCodeAgain } from './codes.ts';
import { useForm, useSecondsToResend, useSignIn } from './context.ts';
import { ErrorLine } from './fields.tsx';
import { moveTo, typeCode } from './form.ts';
import { Back, Continue, Heading, Or, TextButton, WaitingButton } from './parts.tsx';

const CodeField = () => {
  const { form } = useSignIn();
  const code = useForm((state) => state.code);
  const busy = useForm((state) => state.busy);
  const error = useForm((state) => state.error);
  // The error text doubles as the invalid flag. Because typeCode empties it, the mark and the
  // message vanish with the next change to the field.
  const invalid = error !== '';
  return (
    <div>
      <div className="auth-field auth-code" data-invalid={invalid || undefined}>
        <span aria-hidden="true">Code</span>
        <input
          aria-label="Code"
          name="code"
          autoComplete="one-time-code"
          inputMode="numeric"
          value={code}
          disabled={busy}
          aria-invalid={invalid || undefined}
          aria-describedby={invalid ? 'auth-field-error' : undefined}
          onChange={(event) => typeCode(form, event.target.value)}
        />
      </div>
      <ErrorLine id="auth-field-error">{error}</ErrorLine>
    </div>
  );
};

const ResendCode = () => {
  const signIn = useSignIn();
  // Above zero it disables the button and shows the wait; at zero the text goes and the button
  // works again. A successful resend sets a new moment in the store, which starts the count
  // afresh.
  const seconds = useSecondsToResend();
  return (
    <p className="auth-line">
      <TextButton disabled={seconds > 0} onClick={() => sendCodeAgain(signIn)}>
        Resend email
      </TextButton>
      {seconds > 0 && <span className="tabular">You can resend in {seconds}s.</span>}
    </p>
  );
};

export const CodeStep = () => {
  const { form } = useSignIn();
  // Can be null, in which case the heading shows an empty destination and Back leads to 'forgot'.
  const flow = useForm((state) => state.codeFlow);
  const signingIn = flow?.purpose === 'signin';
  return (
    <>
      <Heading title="Check your inbox">
        {`Enter the verification code we just sent to\n${flow?.destination ?? ''}`}
      </Heading>
      <CodeField />
      <Continue />
      <ResendCode />
      {signingIn && (
        <>
          <Or />
          <WaitingButton onClick={() => moveTo(form, 'password')}>
            Continue with password
          </WaitingButton>
        </>
      )}
      <Back to={signingIn ? 'entry' : 'forgot'} />
    </>
  );
};
