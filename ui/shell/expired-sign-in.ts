import { addToast, dismissToast } from '../kit/toasts.tsx';
import { useSession } from '../service/session.ts';
import { signInAgain } from '../service/switch-account.ts';
import { signOut } from './sign-in-state.ts';

/** Until it was answered. */
const NOTICE_MS = 24 * 60 * 60 * 1000;

const tell = (signIn: () => void): number =>
  addToast({
    message: 'Your sign-in has expired: Log in again to reach your films at the service.',
    type: 'error',
    action: { label: 'Log in', onClick: signIn },
    durationMs: NOTICE_MS,
  });

/** Nothing comes from the service any more: without a word its lists would only seem to stand still. */
export const tellOfExpiredSignIn = (): (() => void) => {
  let notice: number | null = null;
  const takeBack = (): void => {
    if (notice !== null) dismissToast(notice);
    notice = null;
  };
  const signIn = async (): Promise<void> => {
    await signInAgain(signOut);
    // Whoever stays for an upload has closed the notice with its button.
    takeBack();
    look();
  };
  const look = (): void => {
    if (useSession.getState().hasExpired) notice ??= tell(() => void signIn());
    else takeBack();
  };
  const stop = useSession.subscribe(look);
  look();
  return () => {
    stop();
    takeBack();
  };
};
