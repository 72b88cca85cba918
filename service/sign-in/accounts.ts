import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { refuse } from '../requests/refusal.ts';
import { secondsFromNow, type Tokens } from '../requests/tokens.ts';
import { type Collection, newId, openCollection } from '../storage/records.ts';

export type Account = {
  id: string;
  email: string;
  name: string;
  /** Empty for someone who only ever came by a code or another company's page. */
  passwordHash: string;
  verified: boolean;
  /** Rises with a new password, which ends every session begun before. */
  epoch: number;
  /** The sign-in pages this address was used on. */
  signInPages: string[];
};

export type AuthTokens = {
  access_token: string;
  refresh_token: string;
  token_type: 'bearer';
  email_verified: boolean;
  email: string;
};

export type Accounts = {
  byId(id: unknown): Account | undefined;
  byEmail(email: string): Account | undefined;
  all(): Account[];
  /** The account of this address, made when it is new. */
  ensure(email: string): Account;
  save(account: Account): Promise<void>;
  signIn(account: Account): AuthTokens;
  /** The account a token of this kind belongs to, while the session holds. */
  ofToken(use: 'access' | 'refresh', token: string): Account | undefined;
  settled: Collection<Account>['settled'];
};

const ACCESS_SECONDS = 60 * 60;
const REFRESH_SECONDS = 60 * 24 * 60 * 60;

export const normalEmail = (text: string): string => {
  const email = text.trim().toLowerCase();
  return email.length <= 254 && /^[^\s@<>"]+@[^\s@<>"]+$/.test(email)
    ? email
    : refuse(422, 'Please enter a valid email address.');
};

/** The same for an address at all times: projects on its user's machine are kept under this id. */
const idOf = (email: string): string =>
  `usr_${createHash('sha256').update(email).digest('hex').slice(0, 24)}`;

export const openAccounts = async (dataFolder: string, tokens: Tokens): Promise<Accounts> => {
  const accounts = await openCollection<Account>(join(dataFolder, 'accounts'));
  const byEmail = (email: string) => accounts.all().find((account) => account.email === email);

  const byId = (id: unknown) => accounts.get(String(id));

  return {
    byId,
    byEmail,
    all: accounts.all,
    settled: accounts.settled,
    ensure: (email) =>
      byEmail(email) ?? {
        id: idOf(email),
        email,
        name: '',
        passwordHash: '',
        verified: false,
        // Sessions of an earlier record of this address stay ended.
        epoch: Date.now(),
        signInPages: [],
      },
    save: (account) => accounts.save(account.id, account),
    signIn: ({ id, epoch, email, verified }) => {
      // Two sign-ins in one second are still two sessions.
      const claims = { sub: id, epoch, jti: newId('session') };
      return {
        access_token: tokens.sign('access', claims, secondsFromNow(ACCESS_SECONDS)),
        refresh_token: tokens.sign('refresh', claims, secondsFromNow(REFRESH_SECONDS)),
        token_type: 'bearer',
        email_verified: verified,
        email,
      };
    },
    ofToken: (use, token) => {
      const claims = tokens.read(use, token);
      const account = claims && byId(claims.sub);
      return account?.epoch === claims?.epoch ? account : undefined;
    },
  };
};
