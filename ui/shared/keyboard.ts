import { isElementVisible } from './is-element-visible.ts';

/**
 * The one place that hears the window's keys. Each goes to what is shown and focused: to the part of
 * the page that holds the focus, then to the others of the same film, until one of them prevents the
 * key's default.
 */

interface Part {
  element: () => Element | null;
  press: (event: KeyboardEvent) => void;
}

/** Around each film that may be on screen beside others: what is meant for it stays in it. */
const FILM = '[data-film]';

const parts = new Set<Part>();
/** The user was there last. */
let lastFilm: Element | null = null;

const filmAt = (place: EventTarget | null): Element | null =>
  place instanceof Element ? place.closest(FILM) : null;

/** Behind an open dialog nothing is meant by a key. */
const isWithinReach = (element: Element | null): element is Element =>
  isElementVisible(element) &&
  [...document.querySelectorAll('dialog:modal')].every((dialog) => dialog.contains(element));

/** The film that an event of the window is for, when nothing in a film was its target. */
const filmOf = ({ target }: Event): Element | null => {
  const shown = [...document.querySelectorAll(FILM)].filter(isElementVisible);
  return filmAt(target) ?? shown.find((film) => film === lastFilm) ?? shown[0] ?? null;
};

/** Whether this part of the page is meant by something that happened anywhere in the window. */
export const isMeant = (part: Element | null, event: Event): boolean => {
  const film = filmAt(part);
  return isWithinReach(part) && (film === null || film === filmOf(event));
};

const hear = (event: KeyboardEvent): void => {
  const meant = [...parts].filter(({ element }) => isMeant(element(), event));
  const holds = ({ element }: Part, place: EventTarget | null): number =>
    Number(element()?.contains(place as Node));
  const nearest = meant
    .filter((part) => holds(part, event.target))
    .sort((one, other) => holds(one, other.element()) - holds(other, one.element()));
  for (const { press } of new Set([...nearest, ...meant])) {
    if (event.defaultPrevented) return;
    press(event);
  }
};

const noteFilm = ({ target }: Event): void => {
  lastFilm = filmAt(target) ?? lastFilm;
};

const PRESSED_BY_SPACE = 'button, [role="button"], summary';
const TAKES_SPACE =
  'input, textarea, select, video, dialog, [role="dialog"], [popover], [contenteditable="true"]';

let wasKeyLast = false;
let isFocusedByKey = false;

const noteInput = ({ type }: Event): void => {
  if (type === 'focusin') isFocusedByKey = wasKeyLast;
  else wasKeyLast = type === 'keydown';
};

/** Space is for the focused control: not for a button that has the focus from a click alone. */
export const takesSpace = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  (target.closest(TAKES_SPACE) !== null || (isFocusedByKey && target.matches(PRESSED_BY_SPACE)));

/** To what takes a control's place: Space is for it only if it was for that one. */
export const passFocus = (next: HTMLElement): void => {
  const wasFocusedByKey = isFocusedByKey;
  next.focus({ preventScroll: true });
  isFocusedByKey = wasFocusedByKey;
};

let listening: AbortController | null = null;

const listen = (): void => {
  listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('keydown', hear, { signal });
  for (const type of ['pointerdown', 'focusin'])
    window.addEventListener(type, noteFilm, { capture: true, signal });
  for (const type of ['keydown', 'pointerdown', 'focusin'])
    window.addEventListener(type, noteInput, { capture: true, signal });
};

/** Brings a part of the page the keys that are meant for it, until the returned function is called. */
export const listenToKeys = (element: Part['element'], press: Part['press']): (() => void) => {
  const part = { element, press };
  if (parts.size === 0) listen();
  parts.add(part);
  return () => {
    parts.delete(part);
    if (parts.size === 0) listening?.abort();
  };
};
