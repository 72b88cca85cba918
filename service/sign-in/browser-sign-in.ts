/*
 * Lets a program start a sign-in, sends the person to a page in the browser, and hands the program
 * the outcome. One stored flow record joins the two sides: start creates it, the page writes an
 * email or a refusal into it, and complete reads it and signs the account in. The program must
 * show the verifier behind the challenge it sent at the start to complete or cancel, while the
 * page works with the flow id alone. A successful complete or a cancel removes the record.
 */
import { createHash, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { type Fields, fieldsOf, textField } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import { openCollection, removeExpired } from '../storage/records.ts';
import { normalEmail } from './accounts.ts';
import { drawNotice, drawPage, escapeHtml } from './pages.ts';
import type { SignInOptions } from './sign-in.ts';

type Company = 'google' | 'apple';

/**
 * While neither `email` nor `declined` is set, the person has not answered yet, and complete
 * reports the flow as pending.
 */
type BrowserFlow = {
  id: string;
  company: Company;
  challenge: string;
  expiresAt: number;
  /** Who chose to continue in the browser, or that they declined. */
  email?: string;
  declined?: true;
};

const COMPANIES: Record<Company, string> = { google: 'Google', apple: 'Apple' };
const FLOW_LIFETIME_MS = 10 * 60 * 1000;
const FIRST_GUEST = 'studio@example.com';

const isCompany = (value: unknown): value is Company => value === 'google' || value === 'apple';

/** Sign-in in the system's browser: the application polls while a person answers one question. */
export const openBrowserSignInRoutes = async (
  dataFolder: string,
  { accounts, address }: SignInOptions,
): Promise<Route[]> => {
  const flows = await openCollection<BrowserFlow>(join(dataFolder, 'browser-flows'));

  await removeExpired(flows);

  // An unknown flow, a wrong verifier and a late call all get the same 410. The challenge is
  // compared as text, so the program must send it as the unpadded base64url form of the SHA-256
  // digest, which is 43 characters long.
  const provenFlow = (from: Fields): BrowserFlow => {
    const flow = flows.get(textField(from, 'flow_id', 100));
    const verifier = textField(from, 'code_verifier', 200);
    const challenge = createHash('sha256').update(verifier).digest('base64url');
    // Expired records may still be in the collection here, because this path does not sweep them
    // first.
    return flow && flow.challenge === challenge && flow.expiresAt > Date.now()
      ? flow
      : refuse(410, 'This sign-in has expired.');
  };

  const question = (company: Company, flow: string) => {
    // Offers the accounts that have already signed in through this company. With none, a single
    // example address is offered, so there is at least one button.
    const known = accounts
      .all()
      .filter(({ signInPages }) => signInPages.includes(company))
      .map(({ email }) => email);
    const choices = (known.length > 0 ? known : [FIRST_GUEST]).map(
      (email, index) =>
        `<button class="${index === 0 ? 'primary' : ''}" name="email" value="${escapeHtml(email)}" title="${escapeHtml(email)}">Continue as ${escapeHtml(email)}</button>`,
    );
    // A form submits only its own fields, so each of the three forms carries the flow id.
    const hidden = `<input type="hidden" name="flow" value="${escapeHtml(flow)}">`;
    return drawPage(
      `Continue with ${COMPANIES[company]}`,
      `<p>The Tovix service on this machine takes your word for who you are.</p>
<form method="post">${hidden}${choices.join('')}</form>
<form method="post">${hidden}<label for="email">Another address</label>
<input id="email" name="email" type="email" required><button>Continue</button></form>
<form method="post">${hidden}<button class="quiet" name="decline" value="yes">Cancel</button></form>`,
    );
  };

  const over = drawNotice('This sign-in has expired', 'Return to Tovix and start again.');

  const companyRoutes = (company: Company): Route[] => [
    {
      method: 'GET',
      path: `/authorize/${company}`,
      open: true,
      answer: async ({ query }) => {
        // The sweep comes before the lookup, so the expiry needs no second test here. The POST
        // route does not sweep and compares the time itself.
        await removeExpired(flows);
        const flow = flows.get(query.get('flow') ?? '');
        return flow?.company === company ? question(company, flow.id) : over;
      },
    },
    {
      method: 'POST',
      path: `/authorize/${company}`,
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        const flow = flows.get(String(from.flow));
        // A missing flow gives `undefined`, which differs from either company, so this test covers
        // it together with a flow begun for the other one.
        if (flow?.company !== company || flow.expiresAt <= Date.now()) return over;
        // The Cancel form sends no address, so a refusal has to be handled before `email` is read.
        if (from.decline) {
          // The record is kept so that the program's next poll hears of the cancellation and not
          // of an expired flow.
          await flows.save(flow.id, { ...flow, declined: true });
          return drawNotice('Sign-in cancelled', 'You can close this page and return to Tovix.');
        }
        await flows.save(flow.id, { ...flow, email: normalEmail(textField(from, 'email')) });
        return drawNotice('You are signed in', 'You can close this page and return to Tovix.');
      },
    },
  ];

  return [
    ...companyRoutes('google'),
    ...companyRoutes('apple'),
    {
      method: 'POST',
      path: '/auth/desktop/start',
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        const company = from.provider;
        if (!isCompany(company)) return refuse(422, 'This sign-in method is not available.');
        const challenge = textField(from, 'code_challenge', 100);
        // 32 random bytes become 43 base64url characters, which can stand in the query string
        // without escaping.
        const id = randomBytes(32).toString('base64url');
        const expiresAt = Date.now() + FLOW_LIFETIME_MS;
        await flows.save(id, { id, company, challenge, expiresAt });
        return { authorization_url: `${address}/authorize/${company}?flow=${id}`, flow_id: id };
      },
    },
    {
      method: 'POST',
      path: '/auth/desktop/complete',
      open: true,
      answer: async ({ body }) => {
        const flow = provenFlow(fieldsOf(body));
        // Tested before the email, so a flow that holds both an address and a refusal counts as
        // cancelled.
        if (flow.declined) return refuse(400, 'Sign-in cancelled.');
        if (!flow.email) return { status: 'pending' };
        const account = accounts.ensure(flow.email);
        // The set keeps a repeated company from being listed twice: `google` added to a list that
        // has it changes nothing. `question` later picks its addresses by this list.
        const signInPages = [...new Set([...account.signInPages, flow.company])];
        const signedIn = { ...account, signInPages, verified: true };
        await accounts.save(signedIn);
        // Comes after the account is saved, so a failed save leaves the flow in place for another
        // try.
        await flows.remove(flow.id);
        return { status: 'complete', ...accounts.signIn(signedIn) };
      },
    },
    {
      method: 'POST',
      path: '/auth/desktop/cancel',
      open: true,
      answer: async ({ body }) => {
        await flows.remove(provenFlow(fieldsOf(body)).id);
        return { ok: true };
      },
    },
  ];
};
