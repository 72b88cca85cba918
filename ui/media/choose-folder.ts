import { desktopBridge } from '../bridge.ts';
import { addToast } from '../kit/toasts.tsx';

/** Null also for a folder that went with its drive while it was chosen: then its user is told. */
export const chooseFolder = async (): Promise<string | null> => {
  try {
    return (await desktopBridge()?.selectFolder()) ?? null;
  } catch {
    addToast({
      message: 'That folder cannot be read. Connect its drive, and choose it again.',
      type: 'error',
    });
    return null;
  }
};
