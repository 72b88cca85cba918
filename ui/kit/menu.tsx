/*
 * Draws a list of actions inside a popover that its trigger opens. Arrow keys move the focus
 * between the items, which Tab alone does not reach, and Tab closes the menu. Choosing an item
 * closes the popover first and then runs its action.
 */
import type { LucideIcon } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { keepFromBelow } from './keep-from-below.ts';
import { moveFocus } from './move-focus.ts';
import { closePopover, Popover, type PopoverTrigger } from './popover.tsx';

export interface MenuItem {
  /**
   * Also the item's React key, so it must be unique within its menu.
   */
  label: string;
  icon?: LucideIcon;
  title?: string;
  /** A word about it, at the other end of its line. */
  hint?: string;
  disabled?: boolean;
  /** The item begins another kind of them. */
  startsGroup?: boolean;
  /** The item destroys something. */
  danger?: boolean;
  onSelect: () => void;
}

interface Props {
  label: string;
  items: readonly MenuItem[];
  align?: 'start' | 'end';
  trigger: (props: PopoverTrigger) => ReactNode;
}

/** The keys of a menu that is a popover. */
export const pressInMenu = (event: KeyboardEvent<HTMLElement>): void => {
  if (event.key === 'Tab') closePopover(event.currentTarget);
  else moveFocus(event, ['ArrowUp', 'ArrowDown']);
};

export const Menu = ({ label, items, align, trigger }: Props) => (
  <Popover menu align={align} trigger={trigger}>
    <div role="menu" aria-label={label} tabIndex={-1} onKeyDown={pressInMenu}>
      {items.map(({ label, icon: Icon, title, hint, disabled, startsGroup, danger, onSelect }) => (
        <button
          key={label}
          type="button"
          role="menuitem"
          tabIndex={-1}
          title={title}
          disabled={disabled}
          data-danger={danger}
          data-starts-group={startsGroup}
          onClick={(event) => {
            closePopover(event.currentTarget);
            // The guard listens on the window in the capture phase, which this click has already
            // passed, so it first hears the next press. A second half of a double-click, with a
            // `detail` of 2, is swallowed; a fresh press, with 1, removes the guard and goes
            // through.
            keepFromBelow();
            onSelect();
          }}
        >
          {Icon && <Icon aria-hidden="true" />}
          {label}
          {hint && <small>{hint}</small>}
        </button>
      ))}
    </div>
  </Popover>
);
