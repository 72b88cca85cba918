import './account-menu.css';
import { ChevronDown, LogOut } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { listenToKeys } from '../shared/keyboard.ts';
import { useSession } from './session.ts';
import { confirmLogout, switchAccount } from './switch-account.ts';

interface Props {
  /** Ends the session and returns to the sign-in screen. */
  onSignOut: () => Promise<void>;
  /** Tells the user in passing what went wrong. */
  onError: (message: string) => void;
}

const FilmFrame = () => (
  <svg className="account-frame" viewBox="0 0 15 15" aria-hidden="true">
    <rect x="1" y="2" width="13" height="11" rx="1.5" />
    <path d="M4 2v11M11 2v11M1 5.7h3M1 9.3h3M11 5.7h3M11 9.3h3" />
  </svg>
);

export const AccountMenu = ({ onSignOut, onError }: Props) => {
  const [open, setOpen] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  const pill = useRef<HTMLButtonElement>(null);
  const asking = useRef(false);
  const email = useSession((session) => session.email);

  useEffect(() => {
    if (!open) return;
    const pressed = (event: MouseEvent) => {
      if (!place.current?.contains(event.target as Node)) setOpen(false);
    };
    const typed = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      setOpen(false);
      pill.current?.focus();
    };
    document.addEventListener('mousedown', pressed);
    const stopKeys = listenToKeys(() => place.current, typed);
    return () => {
      document.removeEventListener('mousedown', pressed);
      stopKeys();
    };
  }, [open]);

  /** A question may take a moment to appear: until it is answered, no second one is asked. */
  const askOnce = async (question: () => Promise<void>) => {
    if (asking.current) return;
    asking.current = true;
    await question();
    asking.current = false;
  };

  const change = () =>
    askOnce(() =>
      switchAccount(email, onSignOut).catch(() =>
        onError('Could not switch accounts. Please try again.'),
      ),
    );

  const leave = () =>
    askOnce(async () => {
      setOpen(false);
      if (await confirmLogout(email)) await onSignOut();
    });

  return (
    <div className="account-menu" ref={place}>
      <button
        ref={pill}
        type="button"
        className="account-pill"
        title={email || 'Account'}
        aria-label="Account"
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <FilmFrame />
        <ChevronDown className="account-chevron" aria-hidden="true" />
      </button>
      {open && (
        <div className="ui-menu account-panel" role="dialog" aria-label="Account">
          <button
            type="button"
            className="account-identity"
            aria-label="Switch account"
            onClick={change}
          >
            <span>{email || 'Signed in'}</span>
            <ChevronDown aria-hidden="true" />
          </button>
          <p>Account</p>
          <button type="button" onClick={leave}>
            <LogOut aria-hidden="true" />
            Log out
          </button>
        </div>
      )}
    </div>
  );
};
