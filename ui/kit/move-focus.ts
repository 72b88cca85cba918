import type { KeyboardEvent } from 'react';

/**
 * Moves the focus along a row of buttons, round at its ends. Answers the button it went to, or
 * null when another key was pressed.
 */
export const moveFocus = (
  event: KeyboardEvent<HTMLElement>,
  [back, forth]: [back: string, forth: string],
): HTMLElement | null => {
  const buttons = [...event.currentTarget.querySelectorAll('button:not(:disabled)')];
  const at = buttons.indexOf(event.target as Element);
  const places: Record<string, number> = {
    [back]: Math.max(at, 0) - 1,
    [forth]: (at + 1) % buttons.length,
    Home: 0,
    End: -1,
  };
  const button = buttons.at(places[event.key] ?? Number.NaN);
  if (!(event.key in places) || !button) return null;
  event.preventDefault();
  (button as HTMLElement).focus();
  return button as HTMLElement;
};
