/*
 * Checks the auth client against a made-up request function, desktop bridge and confirm dialog.
 * The cases cover overlapping browser attempts, the fallback when the options cannot be had, the
 * check before tokens are accepted, and the offer to save a password. clientWith builds a fresh
 * client for each call, so no attempt or mock is carried from one test to another.
 */
import { expect, test, vi } from 'vitest';
import type { BrowserSignInReply, SignInResult } from '../../../common/bridge/sign-in.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { request } from '../request.ts';
import { createAuthClient, PASSWORD_ONLY } from './client.ts';

const tokens: SignInResult = { access_token: 'a', refresh_token: 'r', token_type: 'bearer' };

const clientWith = ({
  reply = async () => null,
  bridge = {},
  confirm = async () => true,
}: {
  reply?: (path: string, options: { signal: AbortSignal }) => Promise<unknown>;
  bridge?: Partial<DesktopBridge>;
  confirm?: () => Promise<boolean>;
}) => {
  const acceptTokens = vi.fn(async () => {});
  const client = createAuthClient({
    request: reply as unknown as typeof request,
    acceptTokens,
    native: () => bridge as DesktopBridge,
    confirm: confirm as never,
  });
  return { client, acceptTokens };
};

test('a browser sign-in that was given up is cancelled, whatever it still brings', async () => {
  // Keeps the resolver of each start call, so that the test decides when and in which order the
  // replies arrive.
  const replies: ((reply: BrowserSignInReply) => void)[] = [];
  const { client } = clientWith({
    bridge: {
      authBrowserStart: () => new Promise((resolve) => replies.push(resolve)),
      authBrowserCancel: async () => ({ ok: true }),
    },
  });
  const given = client.social('google');
  await client.cancelSocial();
  const kept = client.social('apple');
  // The reply to the cancelled attempt still carries valid tokens, yet its promise must reject;
  // the second attempt must get its own.
  replies[0]?.({ data: tokens, attempt: 'one' });
  replies[1]?.({ data: tokens, attempt: 'two' });
  await expect(given).rejects.toMatchObject({ code: 'AUTH_CANCELLED' });
  await expect(kept).resolves.toBe(tokens);
});

test('the options of a silent, failing or empty service are those of passwords', async () => {
  vi.useFakeTimers();
  const silent = clientWith({
    reply: (_path, { signal }) =>
      new Promise((_resolve, reject) => {
        // The promise settles only through the abort signal, so without a time limit the test
        // would hang.
        signal.addEventListener('abort', () => reject(signal.reason));
      }),
  }).client.options();
  // Matches the limit the client sets for options. The async variant also lets pending promise
  // callbacks run between timers.
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(await silent).toEqual(PASSWORD_ONLY);
  expect(await clientWith({}).client.options()).toEqual(PASSWORD_ONLY);

  // The service offers phone here, but the expected result keeps it false and the prefixes empty.
  const offersPhone = async () => ({ google: true, phone: true, phone_prefixes: ['+1'] });
  expect(await clientWith({ reply: offersPhone }).client.options()).toEqual({
    ...PASSWORD_ONLY,
    google: true,
  });
});

test('a result without its refresh token signs nobody in', async () => {
  const { client, acceptTokens } = clientWith({});
  await expect(client.accept({ ...tokens, refresh_token: '' })).rejects.toThrow(
    'Invalid sign-in response.',
  );
  expect(acceptTokens).not.toHaveBeenCalled();
});

// With a matching saved password nobody is asked. Refusing forgets a saved password that differs,
// but has nothing to forget when none was saved.
test.each([
  { status: { saved: true, matches: true }, wants: true, asked: 0, saves: 0, forgets: 0 },
  { status: { saved: true, matches: false }, wants: false, asked: 1, saves: 0, forgets: 1 },
  { status: { saved: false, matches: false }, wants: false, asked: 1, saves: 0, forgets: 0 },
  { status: { saved: false, matches: false }, wants: true, asked: 1, saves: 1, forgets: 0 },
])('the offer to save a password: $status, wanted: $wants', async (offer) => {
  const confirm = vi.fn(async () => offer.wants);
  const bridge = {
    authPasswordAvailable: async () => true,
    authPasswordStatus: async () => offer.status,
    authPasswordSave: vi.fn(async () => ({ saved: true as const })),
    authPasswordForget: vi.fn(async () => ({ removed: true })),
  };
  const { client } = clientWith({ bridge, confirm });
  // The answer is true in all four rows, also after a refusal.
  expect(await client.offerPasswordSave('ana@example.com', 'a password')).toBe(true);
  expect(confirm).toHaveBeenCalledTimes(offer.asked);
  expect(bridge.authPasswordSave).toHaveBeenCalledTimes(offer.saves);
  expect(bridge.authPasswordForget).toHaveBeenCalledTimes(offer.forgets);
});
