import './popover.css';
import { type CSSProperties, type ReactNode, type ToggleEvent, useId, useState } from 'react';

/** Goes onto the button that opens the popover. */
export interface PopoverTrigger {
  popoverTarget: string;
  'aria-haspopup': 'menu' | undefined;
  'aria-expanded': boolean;
  style: CSSProperties;
}

interface Props {
  /** The children are a menu. */
  menu?: boolean;
  /** The edge of its button that it is in line with. */
  align?: 'start' | 'end';
  className?: string;
  onShow?: () => void;
  trigger: (props: PopoverTrigger) => ReactNode;
  children: ReactNode;
}

const focusFirst = (panel: HTMLElement) =>
  panel.querySelector<HTMLElement>('button:not(:disabled), input, select, textarea')?.focus();

/** Closes the popover around an element. */
export const closePopover = (inside: Element): void =>
  inside.closest<HTMLElement>('[popover]')?.hidePopover();

/**
 * A panel beside its button, above everything else. A press outside and Escape close it, and the
 * focus returns to the button. Its children are drawn while it is open.
 */
export const Popover = ({
  menu = false,
  align = 'start',
  className = '',
  onShow,
  trigger,
  children,
}: Props) => {
  const id = useId();
  const anchor = `--${id}`;
  const [open, setOpen] = useState(false);

  const toggling = ({ newState }: ToggleEvent) => {
    if (newState !== 'open') return;
    onShow?.();
    setOpen(true);
  };

  // The children go only after the focus has returned to the button.
  const toggled = ({ newState, currentTarget }: ToggleEvent<HTMLElement>) => {
    if (newState === 'open') focusFirst(currentTarget);
    else setOpen(false);
  };

  return (
    <>
      {trigger({
        popoverTarget: id,
        'aria-haspopup': menu ? 'menu' : undefined,
        'aria-expanded': open,
        style: { anchorName: anchor } as CSSProperties,
      })}
      <div
        id={id}
        popover="auto"
        className={`ui-menu ui-popover ${className}`}
        data-align={align}
        style={{ positionAnchor: anchor } as CSSProperties}
        onBeforeToggle={toggling}
        onToggle={toggled}
      >
        {open && children}
      </div>
    </>
  );
};
