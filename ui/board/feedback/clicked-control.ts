/** Which control was clicked, in the words that the page has for it. */
export interface ClickedControl {
  control: string;
  tag?: string;
  disabled?: boolean;
}

const CONTROLS = 'button, [role="button"], a, input, select';
const LONGEST_NAME = 120;
const MOST_CLASSES = 4;

export const describeClickedControl = (element: Element | null | undefined): ClickedControl => {
  if (!element) return { control: 'unknown' };
  // A click on an icon inside a button is named after the button; outside such controls the
  // element itself is described.
  const control = element.closest(CONTROLS) ?? element;
  const tag = control.tagName.toLowerCase();
  // An empty attribute falls through like an absent one. Without the three attributes, the classes
  // "a b c d e" give "a.b.c.d".
  const name =
    control.getAttribute('data-usage') ||
    control.getAttribute('aria-label') ||
    control.getAttribute('title') ||
    [...control.classList].slice(0, MOST_CLASSES).join('.') ||
    tag ||
    'unknown';
  return {
    control: name.slice(0, LONGEST_NAME),
    tag,
    disabled: (control as HTMLButtonElement).disabled === true,
  };
};
