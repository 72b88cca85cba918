import blackLogo from './auth-logo-black.svg';
import whiteLogo from './auth-logo-white.svg';
import './logo.css';

/** The style sheet shows the one that suits the theme. */
export const Logo = () => (
  <>
    <img className="logo-on-dark" src={whiteLogo} alt="Tovix" draggable={false} />
    <img className="logo-on-light" src={blackLogo} alt="Tovix" draggable={false} />
  </>
);
