/*
 * Puts the desktop bridge's password calls behind functions that also work where there is no
 * bridge. Queries, loading and saving go through answerOr, which turns a missing bridge or a
 * rejected call into a fallback value. offerPasswordSave joins these calls with a dialog in which
 * the user decides.
 */
import type { SavedPassword } from '../../../common/bridge/sign-in.ts';
import type { desktopBridge } from '../../bridge.ts';
import type { authConfirmDialog } from '../confirm-dialog.ts';

const answerOr = async <T>(otherwise: T, ask: () => Promise<T> | undefined): Promise<T> => {
  try {
    // The await has to stay inside the try, or a rejection would reach the caller. `??` replaces
    // only null and undefined, so an answer of false is kept.
    return (await ask()) ?? otherwise;
  } catch {
    return otherwise;
  }
};

/** The password that this computer keeps behind Touch ID. Only forgetting it can fail. */
export const createPasswordSaving = (
  native: typeof desktopBridge,
  confirm: typeof authConfirmDialog,
) => {
  const savePassword = async (email: string, password: string): Promise<boolean> => {
    // Consent is sent as given, so call this only after the user has agreed, as offerPasswordSave
    // does.
    const sent = { email, password, consent: true };
    const reply = await answerOr({ saved: false }, () => native()?.authPasswordSave(sent));
    return reply.saved === true;
  };

  const forgetPassword = async (email: string): Promise<void> => {
    await native()?.authPasswordForget?.(email);
  };

  return {
    savePassword,
    forgetPassword,

    passwordSavingAvailable: async () =>
      (await answerOr(false, () => native()?.authPasswordAvailable())) === true,

    passwordStatus: (email: string) =>
      answerOr<{ saved: boolean }>({ saved: false }, () => native()?.authPasswordStatus(email)),

    loadPassword: (email: string) =>
      answerOr<SavedPassword | null>(null, () => native()?.authPasswordLoad(email)),

    /** False when the user's choice could not be carried out. */
    offerPasswordSave: async (email: string, password: string): Promise<boolean> => {
      try {
        const bridge = native();
        // Having nothing to offer counts as success, so no bridge or no support gives true without
        // a dialog.
        if (!bridge || !(await bridge.authPasswordAvailable?.())) return true;
        // With the password passed along, the reply also tells whether the stored one is the same;
        // then there is nothing to ask.
        const { saved, matches } = await bridge.authPasswordStatus(email, password);
        if (matches) return true;
        const wanted = await confirm({
          title: saved ? 'Update saved password?' : 'Save password?',
          account: email,
          message: 'Use Touch ID to fill this password the next time you log in.',
          accept: 'Save password',
          cancel: 'Not now',
        });
        if (wanted) return await savePassword(email, password);
        // An old password that no longer signs in would only get in the way.
        if (saved) await forgetPassword(email);
        return true;
      } catch {
        return false;
      }
    },
  };
};
