import './floating-window.css';
import { X } from 'lucide-react';
import type { ComponentProps, PointerEvent, ReactNode } from 'react';
import { IconButton } from './controls.tsx';

type Props = Omit<ComponentProps<'section'>, 'title'> & {
  title: string;
  /** Icon buttons of the title bar, before the one that closes. */
  actions?: ReactNode;
  onClose?: () => void;
  /** The title bar was pressed, to move the window; without this it stays where it is. */
  onGrab?: (press: PointerEvent<HTMLElement>) => void;
};

/** A panel above the page's work, which goes on below it. Where it lies is its user's choice. */
export const FloatingWindow = ({
  title,
  actions,
  onClose,
  onGrab,
  className = '',
  children,
  ...rest
}: Props) => (
  <section aria-label={title} {...rest} className={`ui-window ${className}`}>
    <header
      className="ui-window-head"
      data-movable={Boolean(onGrab)}
      onPointerDown={(press) => {
        if (press.button === 0 && !(press.target as Element).closest('button')) onGrab?.(press);
      }}
    >
      <h2>{title}</h2>
      {actions}
      {onClose && (
        <IconButton label="Close" size="small" onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      )}
    </header>
    {children}
  </section>
);
