import { createStore, type StoreApi } from 'zustand/vanilla';
import type { BrowserProvider } from '../../../common/bridge/sign-in.ts';
import { type CodeFlow, type CodePurpose, PASSWORD_ONLY, type SignInOptions } from './client.ts';

export type Step =
  | 'entry'
  | 'signup-email'
  | 'password'
  | 'create-password'
  | 'new-password'
  | 'forgot'
  | 'reset-sent'
  | 'code'
  | 'verify'
  | 'social'
  | 'finishing'
  | 'social-error';

export interface RunningCode extends CodeFlow {
  channel: 'email';
  destination: string;
  purpose: CodePurpose;
  /** What a verified reset code gave; the new password is set with it. */
  resetToken?: string;
}

export interface SignInForm {
  step: Step;
  email: string;
  password: string;
  confirmation: string;
  passwordVisible: boolean;
  code: string;
  codeFlow: RunningCode | null;
  options: SignInOptions;
  optionsLoaded: boolean;
  /** An action runs: every control waits for it. */
  busy: boolean;
  error: string;
  notice: string;
  /** The last one tried in the browser. */
  provider: BrowserProvider | null;
  /** When another e-mail may be asked for. */
  resendAt: number;
  savedPasswordOffered: boolean;
  filledFromSaved: boolean;
  /** Rises whenever the password field changes hands, so that a saved one cannot arrive late. */
  passwordGeneration: number;
}

export type FormStore = StoreApi<SignInForm>;

export const createForm = (start: Pick<SignInForm, 'step' | 'email'>): FormStore =>
  createStore<SignInForm>(() => ({
    ...start,
    password: '',
    confirmation: '',
    passwordVisible: false,
    code: '',
    codeFlow: null,
    options: PASSWORD_ONLY,
    optionsLoaded: false,
    busy: false,
    error: '',
    notice: '',
    provider: null,
    resendAt: 0,
    savedPasswordOffered: false,
    filledFromSaved: false,
    passwordGeneration: 0,
  }));

export const accountEmail = (form: FormStore): string => form.getState().email.trim();

/** Shows a step that belongs to the action under way; what was typed stays. */
export const showStep = (form: FormStore, step: Step): void =>
  form.setState({ step, passwordVisible: false, savedPasswordOffered: false });

/** Goes to a step as the user would: nothing typed or said before follows. */
export const moveTo = (form: FormStore, step: Step): void => {
  showStep(form, step);
  typePassword(form, '');
  form.setState({ confirmation: '', code: '', error: '', notice: '' });
};

export const passwordChangesHands = (form: FormStore): void =>
  form.setState(({ passwordGeneration }) => ({ passwordGeneration: passwordGeneration + 1 }));

export const typePassword = (form: FormStore, password: string): void => {
  passwordChangesHands(form);
  form.setState({ password, filledFromSaved: false });
};

export const typeCode = (form: FormStore, text: string): void =>
  form.setState({ code: text.replace(/\D/g, '').slice(0, 6), error: '' });

export const waitToResend = (form: FormStore, seconds = 30): void =>
  form.setState({ resendAt: Date.now() + seconds * 1000 });
