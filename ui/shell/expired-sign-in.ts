import { addToast, dismissToast } from '../kit/toasts.tsx';
import { useSession } from '../service/session.ts';
import { signInAgain } from '../service/switch-account.ts';
import { signOut } from './sign-in-state.ts';

/** Until it was answered. */
const NOTICE_MS = 24 * 60 * 60 * 1000;

const tell = (): number =>
  addToast({
    message: 'Your sign-in has expired: Log in again to reach your films at the service.',
    type: 'error',
    action: { label: 'Log in', onClick: () => void signInAgain(signOut) },
    durationMs: NOTICE_MS,
  });

/** Nothing comes from the service any more: without a word its lists would only seem to stand still. */
export const tellOfExpiredSignIn = (): (() => void) => {
  let notice: number | null = null;
  const takeBack = (): void => {
    if (notice !== null) dismissToast(notice);
    notice = null;
  };
  const look = (): void => {
    if (useSession.getState().hasExpired) notice ??= tell();
    else takeBack();
  };
  const stop = useSession.subscribe(look);
  look();
  return () => {
    stop();
    takeBack();
  };
};
