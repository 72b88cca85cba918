/*
 * Holds the input fields and message lines that the sign-in screens share. They keep no state:
 * values come in as props and typed text goes out through onType.
 */
import { Check, Eye, EyeOff } from 'lucide-react';
import type { InputHTMLAttributes, ReactNode } from 'react';
import { IconButton } from '../../kit/controls.tsx';
import { AuthIcon } from './auth-icon.tsx';

/**
 * onChange is taken out of the type so that callers use onType, which hands over the text instead
 * of the event.
 */
type InputProps = Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange'> & {
  label: string;
  icon?: 'mail' | 'lock' | 'person';
  onType: (text: string) => void;
  after?: ReactNode;
};

/**
 * The remaining props are spread last, so a caller can override the defaults above them, such as
 * the placeholder.
 */
export const TextField = ({ label, icon, onType, after, ...rest }: InputProps) => (
  <div className="auth-field">
    {icon && <AuthIcon name={icon} />}
    <input
      aria-label={label}
      placeholder={label}
      spellCheck={false}
      onChange={(event) => onType(event.target.value)}
      {...rest}
    />
    {after}
  </div>
);

export const EmailField = (props: Omit<InputProps, 'label' | 'icon'>) => (
  <TextField
    label="Email address"
    icon="mail"
    type="email"
    name="email"
    autoCapitalize="none"
    {...props}
  />
);

export const ShowPassword = ({
  visible,
  disabled,
  onToggle,
}: {
  visible: boolean;
  disabled?: boolean;
  onToggle: () => void;
}) => (
  <IconButton
    size="small"
    label={visible ? 'Hide password' : 'Show password'}
    aria-pressed={visible}
    disabled={disabled}
    onClick={onToggle}
  >
    {visible ? <EyeOff /> : <Eye />}
  </IconButton>
);

/**
 * An empty text renders nothing, so the alert enters the page together with its message.
 */
export const ErrorLine = ({ id, children }: { id?: string; children: string }) =>
  children && (
    <p className="auth-error" id={id} role="alert">
      {children}
    </p>
  );

/**
 * Unlike ErrorLine, the paragraph stays in the page when empty, and the text then changes inside
 * an existing status region.
 */
export const Notice = ({ children }: { children: string }) => (
  <p className="auth-notice" role="status">
    {children && <Check aria-hidden="true" />}
    {children}
  </p>
);
