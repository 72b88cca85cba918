import blackLogo from '../logo/auth-logo-black.svg';
import whiteLogo from '../logo/auth-logo-white.svg';

/** The style sheet shows the one that suits the theme. */
export const AuthLogo = () => (
  <>
    <img className="auth-logo auth-logo-dark" src={whiteLogo} alt="Tovix" />
    <img className="auth-logo auth-logo-light" src={blackLogo} alt="Tovix" />
  </>
);
