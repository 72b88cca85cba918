/*
 * Gives the steps access to the running sign-in through React context, with hooks to read its form
 * store and the resend wait.
 */
import { createContext, useContext, useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { SignInForm } from './form.ts';
import type { SignIn } from './sign-in.ts';

export const SignInContext = createContext<SignIn | null>(null);

export const useSignIn = (): SignIn => {
  const signIn = useContext(SignInContext);
  if (!signIn) throw new Error('A sign-in step stands outside its screen.');
  return signIn;
};

export const useForm = <Part>(part: (form: SignInForm) => Part): Part =>
  useStore(useSignIn().form, part);

/** Counts down to the moment when another e-mail may be asked for. */
export const useSecondsToResend = (): number => {
  const resendAt = useForm((form) => form.resendAt);
  const [now, setNow] = useState(Date.now);
  useLayoutEffect(() => {
    // The stored time may be old when resendAt changes, so it is refreshed before the first paint.
    setNow(Date.now());
    if (resendAt <= Date.now()) return;
    const timer = setInterval(() => {
      setNow(Date.now());
      if (resendAt <= Date.now()) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [resendAt]);
  // Rounds up: with 29,200 ms left it shows 30, with 200 ms left 1, and never below 0.
  return Math.max(0, Math.ceil((resendAt - now) / 1000));
};
