/*
 * Offers the signed-in account in a popover, with one button to switch accounts and one to log
 * out. Both go through the same guard, so neither question can be asked while the other is open.
 * The session store supplies the email; ending the session is left to the caller's onSignOut.
 */
import './account-menu.css';
import { ChevronDown, LogOut } from 'lucide-react';
import { useRef } from 'react';
import { closePopover, Popover } from '../kit/popover.tsx';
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
  // A ref and not state: it changes at once, so a second click before the next render is turned
  // away too.
  const asking = useRef(false);
  const email = useSession((session) => session.email);

  /** A question may take a moment to appear: until it is answered, no second one is asked. */
  const askOnce = async (question: () => Promise<void>) => {
    if (asking.current) return;
    asking.current = true;
    await question();
    asking.current = false;
  };

  // The failure is caught inside the question, so askOnce gets to clear its flag and the user can
  // try again.
  const change = () =>
    askOnce(() =>
      switchAccount(email, onSignOut).catch(() =>
        onError('Could not switch accounts. Please try again.'),
      ),
    );

  const leave = () =>
    askOnce(async () => {
      // Declining the question leaves the session as it is.
      if (await confirmLogout(email)) await onSignOut();
    });

  return (
    <Popover
      align="end"
      className="account-panel"
      trigger={(props) => (
        <button
          type="button"
          className="account-pill"
          title={email || 'Account'}
          aria-label="Account"
          {...props}
          aria-haspopup="dialog"
        >
          <FilmFrame />
          <ChevronDown className="account-chevron" aria-hidden="true" />
        </button>
      )}
    >
      <div role="dialog" aria-label="Account">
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
        <button
          type="button"
          onClick={(event) => {
            // The popover closes first, so the logout question does not appear with the menu still
            // open.
            closePopover(event.currentTarget);
            void leave();
          }}
        >
          <LogOut aria-hidden="true" />
          Log out
        </button>
      </div>
    </Popover>
  );
};
