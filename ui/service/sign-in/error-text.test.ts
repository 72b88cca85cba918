/*
 * Pins down which sentence users read for a given failure, on the current screen and on the older
 * one. Many rows exist for the order of the rules, where one failure fits several of them.
 */
import { expect, test } from 'vitest';
import { signInErrorText } from './error-text.ts';
import { legacySignInErrorText } from './legacy.ts';

/**
 * Puts extra fields such as status on a real Error, in the shape the rules read.
 */
const failure = (message: string, more: object = {}) => Object.assign(new Error(message), more);

// Status 429 wins over the text 'Incorrect code', while the same text with 400 keeps its own
// sentence. A 404 that mentions a valid email is about the address, not the method. A 503
// mentioning a network blames the service, not the connection. Plain strings and undefined must
// work as well as errors.
test.each([
  [failure('Incorrect code', { status: 429 }), 'Too many attempts - try again later.'],
  [failure('This account is locked'), 'Too many attempts - try again later.'],
  [failure('Sign-in cancelled.'), 'Sign-in was cancelled. You can try again.'],
  [failure('Incorrect code', { status: 400 }), 'Incorrect code'],
  [failure('It was already used.'), 'This sign-in expired. Request a new code or try again.'],
  [failure('Invalid credentials', { status: 401 }), 'Wrong email or password.'],
  [
    failure('This email is already registered.', { status: 409 }),
    'An account already exists. Log in instead.',
  ],
  [
    failure('A password needs at least 10 characters.'),
    'Use at least 10 characters for your password.',
  ],
  [failure('Please enter a valid email', { status: 404 }), 'Please enter a valid email address.'],
  [
    failure('Not Found', { status: 404 }),
    'This sign-in method is not available yet. Please use email and password.',
  ],
  [
    failure('bad network behind us', { status: 503 }),
    'This service is temporarily unavailable. Please try again.',
  ],
  [new SyntaxError('<'), 'This service is temporarily unavailable. Please try again.'],
  [new DOMException('Aborted', 'AbortError'), 'Check your connection and try again.'],
  ['Failed to fetch', 'Check your connection and try again.'],
  [
    'ENOSPC: no space left on device, write',
    'There is not enough free disk space to keep you signed in.',
  ],
  [undefined, 'Could not complete sign-in. Please try again.'],
])('%s reads "%s"', (error, sentence) => {
  expect(signInErrorText(error)).toBe(sentence);
});

// The mode matters when no text is recognised: '?' gives one sentence for login and another for
// register. The first row shows that the user reads 10 characters even where the message says 8.
test.each([
  [
    'Password must be at least 8 characters',
    'register',
    'Your password must be at least 10 characters long.',
  ],
  ['value_error.email', 'register', 'Please enter a valid email address.'],
  ['Unauthorized', 'login', 'Wrong email or password.'],
  ['User already exists', 'register', 'An account already exists for this email. Sign in instead.'],
  ['Failed to fetch', 'login', "Can't reach the server. Check your internet and try again."],
  ['?', 'login', "Couldn't sign in. Please try again."],
  ['?', 'register', "Couldn't create the account. Please try again."],
])('the older screen: "%s" in %s reads "%s"', (message, mode, sentence) => {
  expect(legacySignInErrorText(message, mode)).toBe(sentence);
});
