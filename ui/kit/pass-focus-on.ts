import { passFocus } from '../shared/keyboard.ts';
import { keepFromBelow } from './keep-from-below.ts';

const CONTROLS = 'a[href], button:not(:disabled), input:not(:disabled), [tabindex="0"]';

const controlsIn = (part: ParentNode): HTMLElement[] => [
  ...part.querySelectorAll<HTMLElement>(CONTROLS),
];

/** A row that can be pressed itself comes before what is in it. */
const firstControlOf = (row: Element): HTMLElement | null =>
  row.matches(CONTROLS) ? (row as HTMLElement) : row.querySelector<HTMLElement>(CONTROLS);

/**
 * The `ref` of a control that may leave the page by its own press, as one that removes its row: the
 * keyboard goes on from what took its place, or the next key would begin at the top of the window.
 */
export const passFocusOn = (control: HTMLElement | null) => (): void => {
  if (!control?.matches(':focus')) return;
  // A window of its own has a page of its own.
  const page = control.ownerDocument;
  keepFromBelow(page.defaultView ?? window);
  if (!control.matches(':focus-visible')) return;
  const around: Element[] = [];
  for (let part = control.parentElement; part; part = part.parentElement) around.push(part);
  const before = controlsIn(page);
  const after = new Set(before.splice(before.indexOf(control)));
  queueMicrotask(() => {
    // Others may have taken it, as the button that opened a panel.
    if (page.activeElement !== page.body) return;
    const list = around.find((part) => part.isConnected && part.querySelector(CONTROLS));
    if (!list) return;
    const rows = [...list.children].flatMap((row) => firstControlOf(row) ?? []);
    const next = controlsIn(list).find((own) => after.has(own)) ?? rows.at(-1);
    if (next) passFocus(next);
  });
};
