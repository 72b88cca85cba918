import type { SavedPassword } from '../../../common/bridge/sign-in.ts';
import type { desktopBridge } from '../../bridge.ts';
import type { authConfirmDialog } from '../confirm-dialog.ts';

/** The password that this computer keeps behind Touch ID. Only forgetting it can fail. */
export const createPasswordSaving = (
  native: typeof desktopBridge,
  confirm: typeof authConfirmDialog,
) => {
  const savePassword = async (email: string, password: string): Promise<boolean> => {
    try {
      const reply = await native()?.authPasswordSave({ email, password, consent: true });
      return reply?.saved === true;
    } catch {
      return false;
    }
  };

  const forgetPassword = async (email: string): Promise<void> => {
    await native()?.authPasswordForget?.(email);
  };

  return {
    savePassword,
    forgetPassword,

    passwordSavingAvailable: async (): Promise<boolean> => {
      try {
        return (await native()?.authPasswordAvailable()) === true;
      } catch {
        return false;
      }
    },

    passwordStatus: async (email: string): Promise<{ saved: boolean }> => {
      try {
        return (await native()?.authPasswordStatus(email)) ?? { saved: false };
      } catch {
        return { saved: false };
      }
    },

    loadPassword: async (email: string): Promise<SavedPassword | null> => {
      try {
        return (await native()?.authPasswordLoad(email)) ?? null;
      } catch {
        return null;
      }
    },

    /** False when the user's choice could not be carried out. */
    offerPasswordSave: async (email: string, password: string): Promise<boolean> => {
      try {
        const bridge = native();
        if (!bridge || !(await bridge.authPasswordAvailable?.())) return true;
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
