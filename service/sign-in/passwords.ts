/*
 * Turns a password into a salted scrypt key and checks later attempts against it. Both methods
 * rely on one stored form, salt and key in base64url with a dot between, a character that alphabet
 * lacks.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify(scrypt) as (
  password: string,
  salt: Buffer,
  size: number,
) => Promise<Buffer>;

export const hashPassword = async (password: string): Promise<string> => {
  const salt = randomBytes(16);
  const key = await derive(password, salt, 32);
  return `${salt.toString('base64url')}.${key.toString('base64url')}`;
};

export const passwordMatches = async (password: string, hash: string): Promise<boolean> => {
  const [salt = '', key = ''] = hash.split('.').map((part) => Buffer.from(part, 'base64url'));
  // A hash without a dot has no key part and matches no password.
  if (!salt || !key) return false;
  return timingSafeEqual(await derive(password, salt, 32), key);
};
