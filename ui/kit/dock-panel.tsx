/*
 * Wraps a floating window as a panel that can be moved, enlarged where `growing` allows it, and
 * closed with Escape. Its top limit comes from `useDockTop` as a CSS variable, the moved position
 * from `useMovedPanel` as styles beside it. Mounting and unmounting drive the focus, so the panel
 * should be drawn only while it is open.
 */
import './dock-panel.css';
import { Maximize2, Minimize2 } from 'lucide-react';
import {
  type ComponentProps,
  type CSSProperties,
  type KeyboardEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { IconButton } from './controls.tsx';
import { useDockTop } from './dock-top.ts';
import { FloatingWindow } from './floating-window.tsx';
import { useMovedPanel } from './move-panel.ts';

/**
 * These are spread after the panel's own props, so a `className`, `style` or `onKeyDown` given
 * here replaces the panel's instead of joining it.
 */
interface Props extends ComponentProps<typeof FloatingWindow> {
  /** The panel holds more than its usual size shows. */
  growing?: boolean;
}

const FIRST_CONTROL = ':is(button, input, textarea, [tabindex="0"]):not(:disabled, header *)';

/** Opened by keyboard, it takes the focus; closed from within, it gives it back to what opened it. */
const useFocus = () => {
  const panel = useRef<HTMLElement>(null);
  // The cleanup of a layout effect runs before React takes the panel out of the page. That of a
  // plain effect would come after, when the focus inside is already lost.
  useLayoutEffect(() => {
    const opener = document.activeElement;
    const element = panel.current;
    if (opener?.matches('button:focus-visible'))
      element?.querySelector<HTMLElement>(FIRST_CONTROL)?.focus({ preventScroll: true });
    // Focus that the user has meanwhile moved elsewhere is left alone.
    return () => {
      const isInside = element?.contains(document.activeElement);
      if (isInside && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, []);
  return panel;
};

/** What a button of the board's dock opens. */
export const DockPanel = ({ growing = false, onClose, ...props }: Props) => {
  const [isLarge, setLarge] = useState(false);
  const { isMoved, grab, reset, style } = useMovedPanel();
  const Icon = isLarge ? Minimize2 : Maximize2;
  const press = (event: KeyboardEvent): void => {
    // A menu that is open is closed first.
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    // A key pressed inside a popover is left to that popover, even though nothing has prevented
    // its default.
    if ((event.target as Element).closest('[popover]')) return;
    event.preventDefault();
    event.stopPropagation();
    onClose?.();
  };
  return (
    <FloatingWindow
      ref={useFocus()}
      className={`vel-dockpanel ${isLarge ? 'is-large' : ''} ${isMoved ? 'is-moved' : ''}`}
      style={{ '--dock-top': `${useDockTop()}px`, ...style } as CSSProperties}
      onGrab={grab}
      onClose={onClose}
      onKeyDown={press}
      actions={
        growing && (
          <IconButton
            label={isLarge ? 'Restore size' : 'Enlarge'}
            size="small"
            onClick={() => {
              setLarge(!isLarge);
              reset();
            }}
          >
            <Icon aria-hidden="true" />
          </IconButton>
        )
      }
      {...props}
    />
  );
};
