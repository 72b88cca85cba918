/*
 * Draws a row of tabs of which the caller holds the chosen one. A click reports a tab's id through
 * `onChoose`, and the arrow keys take the same path by clicking the tab they move to.
 */
import type { KeyboardEvent } from 'react';
import { moveFocus } from './move-focus.ts';

interface Tab<Id extends string> {
  id: Id;
  label: string;
  title?: string;
  count?: number;
  disabled?: boolean;
}

interface Props<Id extends string> {
  label: string;
  tabs: readonly Tab<Id>[];
  /**
   * Has to be the id of one of the tabs: all others get a `tabIndex` of -1, so without a match the
   * Tab key reaches none.
   */
  chosen: Id;
  /** Underlined on a line of their own, or joined to one small control. */
  look?: 'line' | 'segments';
  onChoose: (id: Id) => void;
}

const press = (event: KeyboardEvent<HTMLElement>) =>
  moveFocus(event, ['ArrowLeft', 'ArrowRight'])?.click();

/** Chooses which of several views is shown. */
export const Tabs = <Id extends string>({
  label,
  tabs,
  chosen,
  look = 'line',
  onChoose,
}: Props<Id>) => (
  <div
    role="tablist"
    aria-label={label}
    className={look === 'line' ? 'ui-tabs' : 'ui-segments'}
    onKeyDown={press}
  >
    {tabs.map(({ id, label, title, count, disabled }) => (
      <button
        key={id}
        type="button"
        role="tab"
        className={look === 'line' ? 'ui-tab' : undefined}
        title={title}
        disabled={disabled}
        aria-selected={id === chosen}
        tabIndex={id === chosen ? 0 : -1}
        onClick={() => onChoose(id)}
      >
        <span data-label={label}>{label}</span>
        {count !== undefined && <small className="tabular">{count}</small>}
      </button>
    ))}
  </div>
);
