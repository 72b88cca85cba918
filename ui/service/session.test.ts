/*
 * Checks the session store against a fake desktop bridge and a `localStorage` backed by a map. The
 * tests share the store and the mocks, so both are put back around each test. Covered are loading
 * and migrating a stored session, failures of the credential store, and a logout that overlaps
 * another sign-in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import { testToken } from '../../tests/support/application.ts';
import { acceptAuthResult } from './account.ts';
import {
  getEmail,
  getUserId,
  hydrateAuth,
  isAuthenticated,
  logout,
  setTokens,
  useSession,
} from './session.ts';

/**
 * The name goes beyond ASCII, so reading the owner has to get through a payload that is more than
 * plain letters.
 */
const tokensOf = (owner: string) => ({
  access_token: testToken(owner, { name: 'Žofie – ç' }),
  refresh_token: 'refresh',
  token_type: 'bearer',
});

const local = new Map<string, string>();
const bridge = {
  authSecureLoad: vi.fn(async (): Promise<AuthRecord | null> => null),
  authSecureSave: vi.fn(async () => ({ ok: true })),
  authSecureClear: vi.fn(async () => ({ ok: true })),
};

beforeEach(() => {
  local.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => local.get(key) ?? null,
    removeItem: (key: string) => local.delete(key),
  });
  vi.stubGlobal('window', { desktopBridge: bridge });
  // `hydrated` must go back to false, or `hydrateAuth` would return early and never touch the
  // bridge.
  useSession.setState({ tokens: null, email: null, hydrated: false });
});

afterEach(() => {
  vi.unstubAllGlobals();
  // Drops the rejections set by a test and the call counts, which would otherwise leak into the
  // next one.
  vi.resetAllMocks();
});

test('a sign-in of an earlier version moves into the credential store', async () => {
  const tokens = tokensOf('usr_old');
  local.set('cloud.tokens', JSON.stringify(tokens)).set('cloud.email', 'old@example.com');
  local.set('tovix.uid', 'usr_old');
  expect(await hydrateAuth()).toBe(true);
  expect(bridge.authSecureSave).toHaveBeenCalledWith({ tokens, email: 'old@example.com' });
  expect(getUserId()).toBe('usr_old');
  expect(local.size).toBe(0);
  // The second call finds `hydrated` set and answers from memory, hence the single load below.
  await hydrateAuth();
  expect(bridge.authSecureLoad).toHaveBeenCalledTimes(1);
});

test('an unreadable store counts as signed out', async () => {
  local.set('cloud.email', 'old@example.com');
  bridge.authSecureLoad.mockRejectedValue(new Error('gone'));
  expect(await hydrateAuth()).toBe(false);
  // Without old tokens nothing is migrated, yet the leftover e-mail is still removed.
  expect(local.size).toBe(0);
});

test('a sign-in that cannot be stored holds for this page and says so', async () => {
  bridge.authSecureSave.mockRejectedValue(new Error('OS credential encryption is unavailable'));
  await expect(acceptAuthResult({ ...tokensOf('usr_a'), phone: '+15550100' })).rejects.toThrow(
    'OS credential encryption is unavailable',
  );
  // `setTokens` changes the store before it saves, so the failed save rejects but the sign-in
  // stays. With no e-mail in the result, the phone number takes its place.
  expect([isAuthenticated(), getEmail()]).toEqual([true, '+15550100']);
});

test('a logout that fails brings the account back, unless another signed in meanwhile', async () => {
  await acceptAuthResult({ ...tokensOf('usr_a'), email: 'a@example.com' });
  bridge.authSecureClear.mockRejectedValue(new Error('busy'));
  await expect(logout()).rejects.toThrow('busy');
  expect([getUserId(), getEmail()]).toEqual(['usr_a', 'a@example.com']);

  // Not awaited on purpose: `logout` has already emptied the store and waits on the bridge when
  // usr_b signs in. Its failure then finds tokens in place and restores nothing; the e-mail stays
  // null because `logout` cleared it and `setTokens` left it so.
  const leaving = logout();
  await setTokens(tokensOf('usr_b'));
  await expect(leaving).rejects.toThrow('busy');
  expect([getUserId(), getEmail()]).toEqual(['usr_b', null]);
});

test('an e-mail that waits for its confirmation does not open the application', async () => {
  await setTokens({ ...tokensOf('usr_a'), email_verified: false });
  // The owner is read from the token itself, so it is known even while `isAuthenticated` says no.
  expect([isAuthenticated(), getUserId()]).toEqual([false, 'usr_a']);
});
