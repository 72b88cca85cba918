import type { BrowserProvider, SignInResult } from '../../../common/bridge/sign-in.ts';
import type { desktopBridge } from '../../bridge.ts';
import { type ShownStep, waitForAuthStep } from './auth-step.ts';

const failure = (message: string, code?: string) => Object.assign(new Error(message), { code });

/** Sign-in in the system's browser, as this page sees it. */
export const createBrowserAttempts = (native: typeof desktopBridge) => {
  let attempt: string | null = null;
  /** Rises with every start and cancel, so that the reply of an older one counts for nothing. */
  let newest = 0;

  return {
    social: async (provider: BrowserProvider): Promise<SignInResult> => {
      const bridge = native();
      if (!bridge?.authBrowserStart) throw failure('This sign-in method is not available yet.');
      const mine = ++newest;
      const reply = await bridge.authBrowserStart(provider);
      if (mine !== newest) throw failure('Sign-in cancelled.', 'AUTH_CANCELLED');
      attempt = reply.attempt ?? null;
      if (reply.error !== undefined) throw failure(reply.error, reply.code);
      return reply.data;
    },

    cancelSocial: async (): Promise<void> => {
      newest++;
      attempt = null;
      await native()?.authBrowserCancel?.();
    },

    /** Brings the window back once the page shows what the sign-in led to. */
    activate: async (step: ShownStep = 'editor'): Promise<void> => {
      const held = attempt;
      if (!held) return;
      await waitForAuthStep(step);
      if (attempt === held) await native()?.authBrowserReady(held);
    },
  };
};
