/*
 * Lists addresses next to the refusal each must get, or null where the back-end may fetch it. An
 * accepted address must come back in its parsed form.
 */
import { expect, test } from 'vitest';
import { assertSafeRemoteUrl } from './outbound-guards.ts';

const notHttps = 'blocked: only https is allowed';
const privateHost = 'blocked: private/link-local host';

test.each([
  ['https://files.example.com/film.mp4', null],
  ['http://localhost:4780/film.mp4', null],
  ['https://[::1]/film.mp4', null],
  ['https://172.32.0.1/', null],
  ['https://11.0.0.1/', null],
  ['https://fcdn.example.com/', null],
  ['https://fe80.example.com/', null],
  ['https://[2001:db8::1]/', null],
  ['https://[::ffff:11.0.0.1]/', null],
  ['http://127.0.0.1/', privateHost],
  ['https://169.254.169.254/latest/meta-data', privateHost],
  ['https://10.1.2.3/', privateHost],
  ['https://172.16.0.1/', privateHost],
  ['https://172.31.255.255/', privateHost],
  ['https://192.168.1.1/', privateHost],
  ['https://0.0.0.0/', privateHost],
  ['https://0x7f.1/', privateHost],
  ['https://2852039166/', privateHost],
  ['https://[fd00::1]/', privateHost],
  ['https://[fe80::1]/', privateHost],
  ['https://[::]/', privateHost],
  ['https://[::ffff:169.254.169.254]/', privateHost],
  ['https://[::ffff:7f00:1]/', privateHost],
  ['http://[::1]/', notHttps],
  ['http://files.example.com/', notHttps],
  ['http://localhost.example.com/', notHttps],
  ['ftp://files.example.com/', notHttps],
  ['file:///etc/passwd', notHttps],
  ['film.mp4', 'invalid url'],
  [undefined, 'invalid url'],
])('the address %s: %s', (address, refusal) => {
  if (refusal) expect(() => assertSafeRemoteUrl(address)).toThrow(refusal);
  else expect(assertSafeRemoteUrl(address).href).toBe(address && new URL(address).href);
});
