/*
 * Lets the token refresh fail with a 403 and reads the toast list to see when the notice of an
 * expired sign-in comes and goes. The confirm dialog and the sign-out are mocked, so the second
 * test can answer the question itself and see whether a sign-out follows. Both tests share one
 * toast list, and the stop at the end of each takes back a notice that is still there.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { dismissToast, useToastList } from '../kit/toasts.tsx';
import { authConfirmDialog } from '../service/confirm-dialog.ts';
import { refreshTokens } from '../service/request.ts';
import { getTokens } from '../service/session.ts';
import { noteUpload } from '../service/uploads-under-way.ts';
import { tellOfExpiredSignIn } from './expired-sign-in.ts';
import { signOut } from './sign-in-state.ts';

vi.mock('../service/confirm-dialog.ts', () => ({ authConfirmDialog: vi.fn() }));
vi.mock('./sign-in-state.ts', () => ({ signOut: vi.fn() }));
afterEach(() => vi.unstubAllGlobals());

test('an expired sign-in is told once, and no longer when the service knows it again', async () => {
  const page = openCloudPage({
    authSecureRefresh: () => Promise.reject(new Error('auth_refresh_http_403')),
  });
  const stop = tellOfExpiredSignIn();
  await refreshTokens();
  await refreshTokens();
  expect(useToastList.getState()).toHaveLength(1);
  // Hands back the tokens already held, so it is the successful refresh that takes the notice
  // away, not a change of tokens.
  page.bridge.authSecureRefresh = async () => ({ tokens: getTokens(), email: null });
  await refreshTokens();
  expect(useToastList.getState()).toEqual([]);
  stop();
});

test('an upload ends for another sign-in only when its user agrees; who stays keeps the notice', async () => {
  openCloudPage({ authSecureRefresh: () => Promise.reject(new Error('auth_refresh_http_403')) });
  const stop = tellOfExpiredSignIn();
  await refreshTokens();
  // The toast goes at once, while the sign-in still waits for the dialog's answer.
  const pressLogIn = () => {
    const [notice] = useToastList.getState();
    notice?.action?.onClick?.();
    dismissToast(notice?.id ?? 0);
  };
  // A promise that never settles keeps the upload under way through both presses.
  void noteUpload(new Promise(() => {}));
  vi.mocked(authConfirmDialog).mockResolvedValueOnce(false);
  pressLogIn();
  // After a refusal the notice is raised anew, a few promises later, hence the poll.
  await expect.poll(() => useToastList.getState()).toHaveLength(1);
  expect(signOut).not.toHaveBeenCalled();

  vi.mocked(authConfirmDialog).mockResolvedValueOnce(true);
  pressLogIn();
  await expect.poll(() => signOut).toHaveBeenCalledOnce();
  stop();
});
