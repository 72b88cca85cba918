/*
 * Serves accounts with passwords: registering, logging in, refreshing tokens, confirming an
 * address and choosing a new password. The mailed links carry signed tokens of a named kind, so no
 * record of an open link is kept here. Registering mails a confirmation link, and opening it marks
 * the account as verified. `createPasswordReset` serves both the mailed link and the code routes,
 * so a new password follows the same rules whichever way it is reached.
 */
import { fieldsOf, optionalText, textField } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import { secondsFromNow, type Tokens } from '../requests/tokens.ts';
import { type Account, type Accounts, normalEmail } from './accounts.ts';
import type { Outbox } from './mail.ts';
import { drawNotice, drawPage, escapeHtml } from './pages.ts';
import { hashPassword, passwordMatches } from './passwords.ts';

const SHORTEST_PASSWORD = 10;
export const LONGEST_PASSWORD = 128;
/**
 * In seconds, as `secondsFromNow` is given them: 86,400 for a confirmation link, which is a day,
 * and 1,800 for a reset, which is half an hour.
 */
const LINK_SECONDS = 24 * 60 * 60;
const RESET_SECONDS = 30 * 60;

/**
 * `address` is joined directly to paths such as `/verify`, so it must not end in a slash.
 */
export type SignInOptions = {
  accounts: Accounts;
  tokens: Tokens;
  outbox: Outbox;
  address: string;
};

/**
 * Checks the lower bound alone and returns the text, so it can wrap an argument: nine characters
 * are refused, ten pass. The upper bound is given to `textField` where the password is read.
 */
const newPassword = (text: string): string => {
  if (text.length < SHORTEST_PASSWORD)
    refuse(422, `A password needs at least ${SHORTEST_PASSWORD} characters.`);
  return text;
};

export const createPasswordReset = ({ accounts, tokens }: SignInOptions) => ({
  // The token holds the epoch of the moment it was signed. Several resets can be open for one
  // account, and the first to be completed ends the others.
  tokenFor: ({ id, epoch }: Account): string =>
    tokens.sign('reset', { sub: id, epoch }, secondsFromNow(RESET_SECONDS)),

  complete: async (token: string, password: string): Promise<void> => {
    // The length is checked before the token is looked at, so a password that is too short leaves
    // the token usable for another try.
    const passwordHash = await hashPassword(newPassword(password));
    const claims = tokens.read('reset', token);
    // Looked up after the hashing has been awaited, so the epoch compared below is the current one
    // and not one from before the wait.
    const account = accounts.byId(claims?.sub);
    // A new password raises the epoch, so a link or code resets once.
    if (!account || account.epoch !== claims?.epoch)
      return refuse(410, 'This reset has expired or was already used.');
    // Whoever holds the link or the code reads this address.
    await accounts.save({ ...account, passwordHash, verified: true, epoch: account.epoch + 1 });
  },
});

/**
 * With no error the `&&` puts an empty string into the page and no alert appears. The length
 * limits in the markup help the person typing, while `complete` and `textField` enforce them on
 * the service's side.
 */
const resetForm = (token: string, error = '') =>
  drawPage(
    'Choose a new password',
    `<form method="post" action="/reset"><input type="hidden" name="token" value="${escapeHtml(token)}">
<label for="password">New password</label>
<input id="password" name="password" type="password" autocomplete="new-password" required
  minlength="${SHORTEST_PASSWORD}" maxlength="${LONGEST_PASSWORD}" autofocus>
${error && `<p class="error" role="alert">${escapeHtml(error)}</p>`}
<button class="primary">Save password</button></form>`,
  );

export const signInRoutes = (options: SignInOptions): Route[] => {
  const { accounts, tokens, outbox, address } = options;
  const passwordReset = createPasswordReset(options);

  // The token is put into the link without escaping, so it must consist of characters that a query
  // string can hold.
  const mailVerification = ({ id, email }: Account): void => {
    const token = tokens.sign('verify', { sub: id, email }, secondsFromNow(LINK_SECONDS));
    const link = `${address}/verify?token=${token}`;
    outbox.send({ to: email, subject: 'Confirm your email', text: `Open ${link}`, link });
  };

  return [
    {
      method: 'GET',
      path: '/auth/options',
      open: true,
      answer: () => ({
        email_code: true,
        google: true,
        apple: true,
        password: true,
        phone: false,
        phone_prefixes: [],
      }),
    },
    {
      method: 'POST',
      path: '/auth/register',
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        const email = normalEmail(textField(from, 'email'));
        const passwordHash = await hashPassword(
          newPassword(textField(from, 'password', LONGEST_PASSWORD)),
        );
        const name = optionalText(from, 'name', 200).trim();
        // Stands after the hashing, so an account made for the same address during that wait is
        // noticed.
        if (accounts.byEmail(email)) refuse(409, 'This email is already registered.');
        const account = { ...accounts.ensure(email), name, passwordHash };
        await accounts.save(account);
        mailVerification(account);
        return accounts.signIn(account);
      },
    },
    {
      method: 'POST',
      path: '/auth/login',
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        const account = accounts.byEmail(normalEmail(textField(from, 'email')));
        // An account made by a code or in the browser has no password yet, so it is pointed to the
        // way that works for it.
        if (account && !account.passwordHash) refuse(403, 'Please sign in with an email code.');
        // A password that is not text becomes an empty one and gets the ordinary 401. It cannot
        // match, since a stored password has at least ten characters.
        const password = typeof from.password === 'string' ? from.password : '';
        if (!account || !(await passwordMatches(password, account.passwordHash)))
          return refuse(401, 'Wrong credentials.');
        return accounts.signIn(account);
      },
    },
    {
      method: 'POST',
      path: '/auth/refresh',
      open: true,
      answer: ({ body }) => {
        const token = textField(fieldsOf(body), 'refresh_token', 8192);
        const account = accounts.ofToken('refresh', token);
        // Refreshing goes through the same `signIn` as a login, so the program gets a full new
        // answer and not just an access token.
        return account ? accounts.signIn(account) : refuse(401, 'Sign in again.');
      },
    },
    {
      method: 'GET',
      path: '/auth/verification-status',
      // This is the one route here that is not marked `open`, as it answers for the account that
      // is calling. An account that cannot be found counts as not verified.
      answer: ({ account }) => ({
        verified: accounts.byId(account)?.verified === true,
      }),
    },
    {
      method: 'POST',
      path: '/auth/resend-verification',
      open: true,
      answer: ({ body }) => {
        const account = accounts.byEmail(normalEmail(textField(fieldsOf(body), 'email')));
        // Mail goes out just for a known address that is still unconfirmed, but the reply is the
        // same either way.
        if (account && !account.verified) mailVerification(account);
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/verify',
      open: true,
      answer: async ({ query }) => {
        const claims = tokens.read('verify', query.get('token') ?? '');
        const account = accounts.byId(claims?.sub);
        if (!account)
          return drawNotice(
            'This link has expired',
            'Ask for a new one in Tovix with “Resend email”.',
          );
        // Opening the link again within its lifetime sets the same value and shows the same page.
        await accounts.save({ ...account, verified: true });
        return drawNotice(
          'Your email is confirmed',
          'You can close this page and return to Tovix.',
        );
      },
    },
    {
      method: 'POST',
      path: '/auth/forgot-password',
      open: true,
      answer: ({ body }) => {
        const account = accounts.byEmail(normalEmail(textField(fieldsOf(body), 'email')));
        if (account) {
          const link = `${address}/reset?token=${passwordReset.tokenFor(account)}`;
          outbox.send({
            to: account.email,
            subject: 'Choose a new password',
            text: `Open ${link}`,
            link,
          });
        }
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/reset',
      open: true,
      // The token is not read when the form is drawn. A link that is too old or used shows itself
      // when the form is sent.
      answer: ({ query }) => resetForm(query.get('token') ?? ''),
    },
    {
      method: 'POST',
      path: '/reset',
      open: true,
      answer: async ({ body }) => {
        const from = fieldsOf(body);
        const token = textField(from, 'token', 8192);
        try {
          await passwordReset.complete(token, textField(from, 'password', LONGEST_PASSWORD));
        } catch (error) {
          // A refusal is thrown as an error, and its message is shown above the button. The form
          // keeps the token, so a password that is too short can be corrected without a new mail.
          return resetForm(token, (error as Error).message);
        }
        return drawNotice('Your password is saved', 'Return to Tovix and log in with it.');
      },
    },
  ];
};
