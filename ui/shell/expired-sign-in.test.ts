import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { useToastList } from '../kit/toasts.tsx';
import { refreshTokens } from '../service/request.ts';
import { getTokens } from '../service/session.ts';
import { tellOfExpiredSignIn } from './expired-sign-in.ts';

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
  page.bridge.authSecureRefresh = async () => ({ tokens: getTokens(), email: null });
  await refreshTokens();
  expect(useToastList.getState()).toEqual([]);
  stop();
});
