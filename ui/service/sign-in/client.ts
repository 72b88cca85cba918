/*
 * Builds the object through which the sign-in screen talks to the service. Browser attempts and
 * password saving are mixed in from their own factories, while the account calls share one helper
 * that puts a silence limit on the request. A call that signs in returns a result without storing
 * it; the tokens are passed on when accept is called.
 */
import type { SignInResult } from '../../../common/bridge/sign-in.ts';
import { desktopBridge } from '../../bridge.ts';
import { authConfirmDialog } from '../confirm-dialog.ts';
import type { request } from '../request.ts';
import { takePendingSignInEmail } from '../switch-account.ts';
import { SILENCE_LIMIT_MS, whileHeard } from '../time-limit.ts';
import { createBrowserAttempts } from './browser-attempts.ts';
import { createPasswordSaving } from './password-saving.ts';

/** The ways to sign in that the service offers. */
export interface SignInOptions {
  email_code: boolean;
  google: boolean;
  apple: boolean;
  phone: boolean;
  password: boolean;
  phone_prefixes: string[];
}

/**
 * Serves both as the defaults under a partial reply and as the answer after a failure, where the
 * same object is returned, so callers can compare by identity. It must therefore not be mutated.
 */
export const PASSWORD_ONLY: SignInOptions = {
  email_code: false,
  google: false,
  apple: false,
  phone: false,
  password: true,
  phone_prefixes: [],
};

export type CodePurpose = 'signin' | 'reset';

export interface CodeFlow {
  flow_id: string;
  /** Seconds until another code may be asked for. */
  resend_after?: number;
}

/**
 * Shorter than the default limit of call, and used for the options alone.
 */
const OPTIONS_SILENCE_MS = 5_000;

interface Connections {
  request: typeof request;
  acceptTokens: (result: SignInResult) => Promise<void>;
  native?: typeof desktopBridge;
  confirm?: typeof authConfirmDialog;
}

/** What the sign-in screen needs beside the account calls. */
export const createAuthClient = ({
  request,
  acceptTokens,
  native = desktopBridge,
  confirm = authConfirmDialog,
}: Connections) => {
  // A body makes the request a POST, its absence a GET. The line from whileHeard is spread last,
  // so it wins over the fields before it.
  const call = <T>(path: string, body?: unknown, silenceMs = SILENCE_LIMIT_MS): Promise<T> =>
    whileHeard(silenceMs, (line) =>
      request<T>(path, { method: body ? 'POST' : 'GET', body, auth: false, ...line }),
    );

  return {
    ...createBrowserAttempts(native),
    ...createPasswordSaving(native, confirm),

    selectedAccount: takePendingSignInEmail,

    /** `PASSWORD_ONLY` itself says that the service could not be asked. */
    options: async (): Promise<SignInOptions> => {
      try {
        const offered = await call<Partial<SignInOptions>>(
          '/auth/options',
          undefined,
          OPTIONS_SILENCE_MS,
        );
        // Order matters: defaults fill what the reply lacks, and phone is switched off last,
        // whatever the service offers. A null reply spreads to nothing.
        return { ...PASSWORD_ONLY, ...offered, phone: false, phone_prefixes: [] };
      } catch {
        return PASSWORD_ONLY;
      }
    },

    startCode: (channel: 'email', destination: string, purpose: CodePurpose = 'signin') =>
      call<CodeFlow>('/auth/code/start', { channel, destination, purpose }),

    completeCode: (flow_id: string, code: string) =>
      call<SignInResult>('/auth/code/complete', { flow_id, code }),

    verifyResetCode: (flow_id: string, code: string) =>
      call<{ reset_token: string }>('/auth/password/reset/verify', { flow_id, code }),

    resetPassword: (reset_token: string, new_password: string) =>
      call<unknown>('/auth/password/reset/complete', { reset_token, new_password }),

    accept: async (result: SignInResult): Promise<SignInResult> => {
      // Both tokens are checked before acceptTokens runs, so an incomplete result is never passed
      // on.
      if (!result?.access_token || !result.refresh_token)
        throw new Error('Invalid sign-in response.');
      await acceptTokens(result);
      return result;
    },
  };
};

export type AuthClient = ReturnType<typeof createAuthClient>;
