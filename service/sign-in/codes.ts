/*
 * Mails six-digit codes and exchanges them for a signed-in account or for the right to set a new
 * password. Both purposes share one collection of flows and `redeemCode`, which checks purpose,
 * age and wrong tries and removes the flow once the code is right. A reset takes three calls:
 * start mails the code, verify swaps it for a reset token, and complete sets the password with
 * that token.
 */
import { randomInt, timingSafeEqual } from 'node:crypto';
import { join } from 'node:path';
import { type Fields, fieldsOf, textField } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import { newId, openCollection, removeExpired } from '../storage/records.ts';
import { normalEmail } from './accounts.ts';
import { createPasswordReset, LONGEST_PASSWORD, type SignInOptions } from './sign-in.ts';

type CodeFlow = {
  id: string;
  email: string;
  purpose: 'signin' | 'reset';
  code: string;
  expiresAt: number;
  wrongTries: number;
};

const CODE_LIFETIME_MS = 10 * 60 * 1000;
const MOST_WRONG_TRIES = 5;
const RESEND_AFTER_SECONDS = 30;

/**
 * `timingSafeEqual` throws when the byte lengths differ, so the lengths are compared first.
 * `redeemCode` has already limited `given` to digits, for which characters and bytes are the same
 * count.
 */
const sameCode = (given: string, expected: string): boolean =>
  given.length === expected.length && timingSafeEqual(Buffer.from(given), Buffer.from(expected));

/** One-time codes: sign-in without a password, and the proof before a new one. */
export const openCodeRoutes = async (
  dataFolder: string,
  options: SignInOptions,
): Promise<Route[]> => {
  const { accounts, outbox } = options;
  const flows = await openCollection<CodeFlow>(join(dataFolder, 'code-flows'));
  const passwordReset = createPasswordReset(options);

  await removeExpired(flows);

  const redeemCode = async (from: Fields, purpose: CodeFlow['purpose']): Promise<string> => {
    const code = textField(from, 'code', 20).trim();
    const flow = flows.get(textField(from, 'flow_id', 100));
    // A code used for the other purpose is answered like a missing one. It does not count as a
    // wrong try, and the flow stays usable for its own purpose.
    if (!flow || flow.purpose !== purpose || flow.expiresAt <= Date.now())
      return refuse(410, 'This code has expired or was already used.');
    // Stands before the comparison, so after five wrong tries even the right code gets 429.
    if (flow.wrongTries >= MOST_WRONG_TRIES) refuse(429, 'Too many attempts.');
    if (!/^\d{6}$/.test(code) || !sameCode(code, flow.code)) {
      // Malformed input counts as a try too, not just a wrong six-digit code.
      await flows.save(flow.id, { ...flow, wrongTries: flow.wrongTries + 1 });
      return refuse(400, 'Incorrect code');
    }
    // Removing the flow before the email is returned makes the code work once, even if a later
    // step of the caller fails.
    await flows.remove(flow.id);
    return flow.email;
  };

  return [
    {
      method: 'POST',
      path: '/auth/code/start',
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        if (from.channel !== 'email') refuse(422, 'Codes are sent by email only.');
        const email = normalEmail(textField(from, 'destination'));
        // Any value other than `reset` means sign-in.
        const purpose = from.purpose === 'reset' ? 'reset' : 'signin';
        await removeExpired(flows);
        // The number drawn lies between 0 and 999,999 and is padded to six digits: 42 becomes
        // 000042, as the check in `redeemCode` requires.
        const flow: CodeFlow = {
          id: newId('code'),
          email,
          purpose,
          code: String(randomInt(1_000_000)).padStart(6, '0'),
          expiresAt: Date.now() + CODE_LIFETIME_MS,
          wrongTries: 0,
        };
        await flows.save(flow.id, flow);
        // Nobody learns from a reset whether an address has an account.
        if (purpose === 'signin' || accounts.byEmail(email)) {
          const text = `Your Tovix code is ${flow.code}`;
          outbox.send({ to: email, subject: 'Your code', text, code: flow.code });
        }
        return { flow_id: flow.id, resend_after: RESEND_AFTER_SECONDS };
      },
    },
    {
      method: 'POST',
      path: '/auth/code/complete',
      open: true,
      answer: async ({ body }) => {
        const email = await redeemCode(fieldsOf(body), 'signin');
        const account = { ...accounts.ensure(email), verified: true };
        await accounts.save(account);
        return accounts.signIn(account);
      },
    },
    {
      method: 'POST',
      path: '/auth/password/reset/verify',
      open: true,
      answer: async ({ body }) => {
        const account = accounts.byEmail(await redeemCode(fieldsOf(body), 'reset'));
        return account
          ? { reset_token: passwordReset.tokenFor(account) }
          : refuse(410, 'This code has expired or was already used.');
      },
    },
    {
      method: 'POST',
      path: '/auth/password/reset/complete',
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        await passwordReset.complete(
          textField(from, 'reset_token', 8192),
          textField(from, 'new_password', LONGEST_PASSWORD),
        );
        return { ok: true };
      },
    },
  ];
};
