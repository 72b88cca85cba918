import './sign-in.css';
import type { FormEvent, ReactNode, Ref } from 'react';

/** The welcome picture with the panel at its left edge, and a card on it. */
export const AuthFrame = ({
  step,
  children,
}: {
  /** What the current screen shows; the back-end's window waits for it. */
  step?: string;
  children: ReactNode;
}) => (
  <main className={`auth-wrap ${step ? 'auth-v2' : ''}`} data-auth-step={step}>
    <div className="auth-panel">{children}</div>
  </main>
);

interface FormCardProps {
  kind?: 'auth-login' | 'auth-reset';
  busy: boolean;
  onSubmit: () => void;
  ref?: Ref<HTMLFormElement>;
  children: ReactNode;
}

export const FormCard = ({ kind = 'auth-login', busy, onSubmit, ref, children }: FormCardProps) => {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit();
  };
  return (
    <form ref={ref} className={`auth-card ${kind}`} aria-busy={busy} noValidate onSubmit={submit}>
      {children}
    </form>
  );
};
