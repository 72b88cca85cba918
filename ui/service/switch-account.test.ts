/*
 * Checks which accounts a switch offers, when it signs out and which e-mail it leaves to the next
 * sign-in. `switchTo` runs one switch with a fake bridge and dialog, then takes the pending
 * e-mail, which also empties that module-wide value before the next test.
 */
import { expect, test, vi } from 'vitest';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import type { authConfirmDialog } from './confirm-dialog.ts';
import { switchAccount, takePendingSignInEmail } from './switch-account.ts';

const CURRENT = 'Ana@example.com';

const switchTo = async (
  chosen: string | null,
  {
    remembered = ['leo@example.com'],
    keptTokens = null as object | null,
    signOut = vi.fn(async () => {}),
  } = {},
) => {
  const asked = vi.fn(async (_question: { choices: [string, unknown][] }) => chosen);
  const bridge = {
    authAccountList: async () => remembered,
    authSecureLoad: async () => ({ tokens: keptTokens, email: null }),
  } as unknown as DesktopBridge;
  const switched = switchAccount(
    CURRENT,
    signOut,
    () => bridge,
    asked as unknown as typeof authConfirmDialog,
  );
  // A failed sign-out is swallowed here so that the e-mail left behind can still be read;
  // `switched` goes back inside an object, so a test can await the rejection itself.
  await switched.catch(() => {});
  return {
    switched,
    signOut,
    choices: asked.mock.calls[0]?.[0].choices,
    left: takePendingSignInEmail(),
  };
};

test('five accounts are offered, the current one first and once', async () => {
  const others = [1, 2, 3, 4, 5].map((n) => `${n}@example.com`);
  const remembered = ['no address', CURRENT.toLowerCase(), ...others];
  const { choices, signOut } = await switchTo(null, { remembered });
  expect(choices).toEqual([
    [`${CURRENT} (current)`, CURRENT],
    ...[1, 2, 3, 4].map((n) => [`${n}@example.com`, `${n}@example.com`]),
    ['Use another account', ''],
    ['Cancel', null],
  ]);
  expect(signOut).not.toHaveBeenCalled();
});

test.each([
  ['another account', 'leo@example.com', 1, 'leo@example.com'],
  ['an account of one’s own', '', 1, ''],
  ['the current account', CURRENT, 0, ''],
  ['an account that was not offered', 'eve@example.com', 0, ''],
])('choosing %s', async (_name, chosen, signOuts, left) => {
  const result = await switchTo(chosen);
  expect(result.signOut).toHaveBeenCalledTimes(signOuts);
  expect(result.left).toBe(left);
});

test('a sign-out that did not happen leaves no address to the next sign-in', async () => {
  // Tokens still stored after a sign-out without an error mean that the session was kept.
  expect((await switchTo('leo@example.com', { keptTokens: {} })).left).toBe('');
  const signOut = vi.fn(() => Promise.reject(new Error('The disk is full')));
  const { switched, left } = await switchTo('leo@example.com', { signOut });
  expect(left).toBe('');
  await expect(switched).rejects.toThrow('The disk is full');
});
