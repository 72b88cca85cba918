/*
 * Checks that `whenBack` holds its message back while another account is there and gives it to its
 * owner once.
 */
import { expect, test, vi } from 'vitest';
import { useSession } from './session.ts';
import { whenBack } from './when-back.ts';

test('what was made for an account that signed out is told to it, and to no other one', () => {
  let user: string | null = 'usr_mara';
  const signIn = (next: string | null) => {
    user = next;
    useSession.setState({ email: next });
  };
  const tell = vi.fn();
  signIn('usr_nils');
  whenBack('usr_mara', () => user, tell);
  signIn(null);
  expect(tell).not.toHaveBeenCalled();
  signIn('usr_mara');
  // The first return ended the subscription, so this change tells nothing.
  signIn('usr_mara');
  expect(tell).toHaveBeenCalledOnce();
});
