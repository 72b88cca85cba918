/*
 * Signs claims into tokens and reads them back, with one secret that is kept in a folder and made
 * at the first opening. Signing and reading share that secret and a table of rounds, one entry for
 * each use that was expired as a whole. A token is read only if its signature, its use, its time
 * and its round all fit; otherwise the answer is undefined.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { publishFile } from '../storage/records.ts';
import type { Fields } from './fields.ts';

/** What a token is good for: one made for one use is worthless for any other. */
export type TokenUse = 'access' | 'refresh' | 'verify' | 'reset' | 'put' | 'get';

export type Tokens = {
  /** `expiresAt` in seconds since 1970. */
  sign(use: TokenUse, claims: Fields, expiresAt: number): string;
  /** The claims of a token that is genuine, for this use and not yet expired. */
  read(use: TokenUse, token: string): Fields | undefined;
  /** From now on nothing made so far for this use is accepted. */
  expireAll(use: TokenUse): void;
};

export const secondsFromNow = (seconds: number): number => Math.floor(Date.now() / 1000) + seconds;

const encode = (value: unknown): string => Buffer.from(JSON.stringify(value)).toString('base64url');

const readSecret = async (folder: string): Promise<Buffer> => {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, 'secret');
  const kept = await readFile(path).catch(() => undefined);
  // A kept secret of any other length is replaced, and tokens signed with the old one then no
  // longer match.
  if (kept?.length === 32) return kept;
  const secret = randomBytes(32);
  await publishFile(path, secret);
  return secret;
};

export const openTokens = async (folder: string): Promise<Tokens> => {
  const secret = await readSecret(folder);
  const header = encode({ alg: 'HS256', typ: 'JWT' });
  const signature = (content: string) => createHmac('sha256', secret).update(content).digest();
  const rounds = new Map<TokenUse, number>();

  return {
    sign: (use, claims, expiresAt) => {
      const round = rounds.get(use);
      // The last three fields follow the claims, so a claim of the same name cannot replace them.
      // A round that is undefined is dropped by JSON and reads back as undefined, which fits a use
      // never expired.
      const content = `${header}.${encode({ ...claims, use, exp: expiresAt, round })}`;
      return `${content}.${signature(content).toString('base64url')}`;
    },
    read: (use, token) => {
      const [head, payload, sign, ...rest] = token.split('.');
      if (!head || !payload || !sign || rest.length > 0) return undefined;
      const given = Buffer.from(sign, 'base64url');
      const expected = signature(`${head}.${payload}`);
      // The lengths are compared first because timingSafeEqual throws when they differ.
      if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;
      const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as Fields;
      // With exp 1000 a token is good until just before 1,000,000 ms.
      const live = Number(claims.exp) * 1000 > Date.now() && claims.round === rounds.get(use);
      return claims.use === use && live ? claims : undefined;
    },
    expireAll: (use) => {
      rounds.set(use, Date.now());
    },
  };
};
