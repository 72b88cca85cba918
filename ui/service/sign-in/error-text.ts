/*
 * Turns whatever was thrown during sign-in into one sentence for the user. The message is
 * lowercased and tried against an ordered list of rules that look at text, status or error name; a
 * general sentence remains if none fits. Since the first match wins, moving a rule can change the
 * answer for failures that fit several.
 */
import { errorMessage } from '../../../common/coded-error.ts';

type Failure = { status?: number; name?: string };

interface Rule {
  when: (text: string, failure: Failure) => boolean;
  say: string;
}

/**
 * Matches parts of words, so 'cancel' also finds 'cancelled'. The words must be lowercase, as the
 * text is.
 */
const mentions =
  (...words: string[]) =>
  (text: string) =>
    words.some((word) => text.includes(word));

/** The first rule that fits speaks. */
const rules: Rule[] = [
  {
    // Stands first so that a 429 is reported as such whatever its message says.
    when: (text, { status }) => status === 429 || mentions('too many', 'locked')(text),
    say: 'Too many attempts - try again later.',
  },
  {
    when: mentions('no space left'),
    say: 'There is not enough free disk space to keep you signed in.',
  },
  { when: mentions('cancel'), say: 'Sign-in was cancelled. You can try again.' },
  { when: mentions('incorrect code'), say: 'Incorrect code' },
  {
    when: mentions('expired', 'already used'),
    say: 'This sign-in expired. Request a new code or try again.',
  },
  { when: mentions('credentials', 'wrong password'), say: 'Wrong email or password.' },
  { when: mentions('valid email'), say: 'Please enter a valid email address.' },
  { when: mentions('phone number'), say: 'Please enter a valid phone number.' },
  { when: mentions('country'), say: 'Phone sign-in is not available in this country yet.' },
  { when: mentions('already registered'), say: 'An account already exists. Log in instead.' },
  {
    // Both parts are needed: 'password' alone would also catch messages that have nothing to do
    // with length.
    when: (text) => text.includes('password') && text.includes('10'),
    say: 'Use at least 10 characters for your password.',
  },
  { when: mentions('permanent email'), say: 'Please use a permanent email address.' },
  {
    // Comes after the rules on particular texts, so a 404 with a message they know keeps the more
    // exact sentence.
    when: (text, { status }) => status === 404 || text.includes('not available'),
    say: 'This sign-in method is not available yet. Please use email and password.',
  },
  {
    when: mentions('email first', 'email code'),
    say: 'Please sign in with an email code to continue.',
  },
  { when: mentions('send a code'), say: 'Could not send a code. Please try again later.' },
  {
    // A missing status counts as 0 and does not match. SyntaxError is what JSON parsing throws
    // when the reply is not JSON, such as an HTML page.
    when: (_text, { status, name }) => (status ?? 0) >= 500 || name === 'SyntaxError',
    say: 'This service is temporarily unavailable. Please try again.',
  },
  {
    when: (text, { name }) =>
      name === 'AbortError' || mentions('fetch', 'network', 'timeout')(text),
    say: 'Check your connection and try again.',
  },
];

/** What the user reads when signing in fails. */
export const signInErrorText = (error: unknown): string => {
  // Null and undefined become an empty object so that the rules can read status and name; on a
  // plain string both are simply undefined.
  const failure = (error ?? {}) as Failure;
  const text = errorMessage(error).toLowerCase();
  const rule = rules.find(({ when }) => when(text, failure));
  return rule?.say ?? 'Could not complete sign-in. Please try again.';
};
