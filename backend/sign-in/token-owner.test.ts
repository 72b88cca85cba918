/*
 * Checks that the account is read from a token's middle part, and that a malformed token or one
 * without a usable subject gives null.
 */
import { expect, test } from 'vitest';
import { decodeJwtSubject } from './token-owner.ts';

const token = (claims: unknown) =>
  `e30.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.sign`;

test.each([
  [token({ sub: 'usr_דנה' }), 'usr_דנה'],
  [token({ sub: '' }), null],
  [token({ name: 'x' }), null],
  [token(['usr_1']), null],
  [token({ sub: 'usr_1' }).slice(0, -5), null],
  ['a.b.c', null],
  [undefined, null],
])('the owner of token %# is read or null', (text, owner) =>
  expect(decodeJwtSubject(text)).toBe(owner),
);
