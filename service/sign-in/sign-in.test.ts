/*
 * Drives the sign-in routes through HTTP-style calls against one test house that is opened before
 * the first test and ended after the last. Codes and links are taken from `house.mails`, where the
 * tests expect the latest mail at index 0. Accounts pile up from test to test, so each test signs
 * in with an address of its own. The last two restart the house midway to check what outlives the
 * running service.
 */
import { createHash, randomBytes } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openTestHouse, type TestHouse } from '../test-client.ts';

let house: TestHouse;
beforeAll(async () => {
  house = await openTestHouse();
});
afterAll(() => house.end());

const post = (path: string, body: unknown, token?: string) => house.call('POST', path, body, token);

test('an account is made, confirmed by its mail, and gets a new password by another', async () => {
  const email = 'Ada@Example.com';
  const password = 'correct horse';
  const made = await post('/auth/register', {
    email,
    password,
    name: 'Ada',
    terms_accepted: false,
  });
  expect(made.data.email_verified).toBe(false);
  expect((await post('/auth/register', { email, password })).status).toBe(409);
  expect((await post('/auth/login', { email, password: 'wrong horse' })).status).toBe(401);

  // A function, so each call asks afresh with the first access token. The same call must fail
  // later, once the password has been reset.
  const status = () =>
    house.call('GET', '/auth/verification-status', undefined, made.data.access_token);
  expect((await status()).data).toEqual({ verified: false });
  // The latest mail is the one that registering sent, and opening its link is what turns
  // `verified` to true.
  await house.call('GET', house.mails[0]?.link ?? '');
  expect((await status()).data).toEqual({ verified: true });

  await post('/auth/forgot-password', { email });
  // The reset mail has now taken index 0 from the confirmation mail.
  const link = new URL(house.mails[0]?.link ?? '');
  const form = { token: link.searchParams.get('token'), password: 'battery staple' };
  expect((await post('/reset', form)).data).toContain('Your password is saved');
  // The same token again: the first use raised the account's epoch, so the epoch signed into the
  // token no longer matches. This route answers with a page, so the test looks for its text and
  // not for a status.
  expect((await post('/reset', form)).data).toContain('already used');
  expect((await post('/auth/login', { email, password })).status).toBe(401);
  const signedIn = await post('/auth/login', { email, password: form.password });
  expect(signedIn.data.email_verified).toBe(true);
  // The new password ended what the old one had begun.
  expect((await status()).status).toBe(401);
  const { refresh_token } = made.data;
  expect((await post('/auth/refresh', { refresh_token })).status).toBe(401);

  const folder = join(house.dataFolder, 'accounts');
  // Takes the first record it finds, so this check belongs in the first test, before the others
  // add their accounts.
  const [record = ''] = await readdir(folder);
  expect(await readFile(join(folder, record), 'utf8')).not.toContain('battery staple');
});

test('a code works once, for what it was asked for, and not by guessing', async () => {
  // Returns `flow_id` and `code` together, which is the body that both the verify and the complete
  // route read.
  const start = async (purpose: string) => {
    const flow = { channel: 'email', destination: 'bea@example.com', purpose };
    const { flow_id } = (await post('/auth/code/start', flow)).data;
    return { flow_id, code: house.mails[0]?.code ?? '' };
  };
  const flow = await start('signin');
  // The wrong purpose is refused without spending the code, which the next call still redeems.
  expect((await post('/auth/password/reset/verify', flow)).status).toBe(410);
  expect((await post('/auth/code/complete', flow)).data).toMatchObject({
    email: 'bea@example.com',
    email_verified: true,
  });
  expect((await post('/auth/code/complete', flow)).data.detail).toContain('already used');

  const reset = await start('reset');
  const { reset_token } = (await post('/auth/password/reset/verify', reset)).data;
  // Five characters are below the minimum of ten, so the reset is refused for the password even
  // though the token is good.
  const changed = await post('/auth/password/reset/complete', {
    reset_token,
    new_password: 'short',
  });
  expect(changed.status).toBe(422);

  const guessed = await start('signin');
  // Picks a well-formed code that cannot equal the one drawn: 000001 if that was 000000, and
  // 000000 otherwise.
  const wrong = { ...guessed, code: guessed.code === '000000' ? '000001' : '000000' };
  for (let attempt = 0; attempt < 5; attempt++)
    expect((await post('/auth/code/complete', wrong)).data.detail).toBe('Incorrect code');
  // This is the right code, but the five wrong tries before it have used up the flow.
  expect((await post('/auth/code/complete', guessed)).status).toBe(429);
});

test('a browser sign-in waits for the answer on the page, and only its own program gets it', async () => {
  // The program keeps the verifier and sends just its hash, computed the same way as in
  // `provenFlow`.
  const code_verifier = randomBytes(32).toString('base64url');
  const code_challenge = createHash('sha256').update(code_verifier).digest('base64url');
  const begin = async () => {
    const { data } = await post('/auth/desktop/start', { provider: 'google', code_challenge });
    // 32 random bytes make 43 base64url characters.
    expect(data.flow_id).toMatch(/^[\w-]{43}$/);
    const url = new URL(data.authorization_url);
    expect(url.origin + url.pathname).toBe(`${house.address()}/authorize/google`);
    return { url, flow: data.flow_id, proof: { flow_id: data.flow_id, code_verifier } };
  };
  const { url, flow, proof } = await begin();
  // Nobody has answered on the page yet, so the flow is still there and has no email.
  expect((await post('/auth/desktop/complete', proof)).data).toEqual({ status: 'pending' });
  expect((await house.call('GET', url.href)).data).toContain('Continue as');
  await post('/authorize/google', { flow, email: 'cleo@example.com' });
  const stranger = { ...proof, code_verifier: 'another program' };
  // A wrong verifier must not remove the flow, since the rightful program completes it in the next
  // step.
  expect((await post('/auth/desktop/complete', stranger)).status).toBe(410);
  expect((await post('/auth/desktop/complete', proof)).data).toMatchObject({
    status: 'complete',
    email: 'cleo@example.com',
    email_verified: true,
  });

  const declined = await begin();
  await post('/authorize/google', { flow: declined.flow, decline: 'yes' });
  // The declined flow is still stored, so the program learns the reason and not that the flow has
  // expired.
  const answer = await post('/auth/desktop/complete', declined.proof);
  expect(answer.data.detail).toBe('Sign-in cancelled.');
});

test('an expired access token is refused until it is refreshed, after a restart too', async () => {
  const flow = { channel: 'email', destination: 'dora@example.com', purpose: 'signin' };
  const { flow_id } = (await post('/auth/code/start', flow)).data;
  const tokens = (await post('/auth/code/complete', { flow_id, code: house.mails[0]?.code })).data;
  // From here on the access token is refused, while the refresh token must still work, even after
  // the restart below.
  await post('/control/expire-tokens', {});
  expect((await house.call('GET', '/jobs', undefined, tokens.access_token)).status).toBe(401);
  await house.restart();
  const { refresh_token } = tokens;
  const fresh = (await post('/auth/refresh', { refresh_token })).data;
  // A new account has no jobs, so the empty list shows that the fresh token was accepted.
  expect((await house.call('GET', '/jobs', undefined, fresh.access_token)).data).toEqual([]);
});

test('an address whose record was damaged is the same account again, once it signs in anew', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const before = await house.signIn('eve@example.com');
  const job = (await post('/jobs', { name: 'Wedding', files: [] }, before)).data.jobId;
  const folder = join(house.dataFolder, 'accounts');
  for (const name of await readdir(folder)) {
    const record = await readFile(join(folder, name), 'utf8');
    // Cuts nine characters off the start of this one account's record and leaves the others as
    // they were.
    if (record.includes('eve@example.com')) await writeFile(join(folder, name), record.slice(9));
  }
  // Makes the service load its accounts from the changed folder.
  await house.restart();

  expect((await house.call('GET', '/jobs', undefined, before)).status).toBe(401);
  const after = await house.signIn('eve@example.com');
  // Signing in again must not revive the token from before the damage. The next line finds the old
  // job with the new token, so the address has led back to the same account.
  expect((await house.call('GET', '/jobs', undefined, before)).status).toBe(401);
  expect((await house.call('GET', '/jobs', undefined, after)).data).toMatchObject([{ jobId: job }]);
});
