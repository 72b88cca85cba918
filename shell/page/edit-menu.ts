/** The menu of text fields: the browser's own would offer what belongs to a browser. */

const COMMANDS = [
  ['cut', 'Cut'],
  ['copy', 'Copy'],
  ['paste', 'Paste'],
  ['selectAll', 'Select all'],
] as const;

/**
 * The reset on the host keeps the page's inherited styles, such as its font and colour, out of the
 * menu.
 */
const STYLE = `
  :host { all: initial }
  menu { position: fixed; z-index: 2147483647; margin: 0; padding: 4px; min-width: 148px;
    border: 1px solid color-mix(in srgb, CanvasText 14%, transparent); border-radius: 10px;
    background: color-mix(in srgb, Canvas 92%, CanvasText); color: CanvasText;
    box-shadow: 0 12px 32px rgb(0 0 0 / 40%); font: 13px/1 system-ui, sans-serif }
  button { display: block; width: 100%; height: 30px; padding: 0 10px; border: 0;
    border-radius: 6px; background: none; color: inherit; font: inherit; text-align: left }
  button:hover:not(:disabled) { background: color-mix(in srgb, CanvasText 12%, transparent) }
  button:disabled { opacity: 0.4 }`;

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** By name: an element of a pop-up is an instance of that window's classes. */
const textFieldAt = (event: Event): TextField | null => {
  // The path starts at the innermost element, where `event.target` would name only the host of an
  // open shadow tree.
  const target = event.composedPath()[0] as TextField;
  const isField = /^(input|textarea)$/i.test(target.nodeName);
  return isField && target.selectionStart !== undefined ? target : null;
};

const isPossible = (command: string, field: TextField): boolean => {
  // Some inputs, such as those for email addresses and numbers, report null and don't tell their
  // selection; they count as having one.
  const hasSelection = field.selectionStart === null || field.selectionStart !== field.selectionEnd;
  const isSecret = field.type === 'password';
  const isFixed = field.readOnly || field.disabled;
  if (command === 'copy') return hasSelection && !isSecret;
  if (command === 'cut') return hasSelection && !isSecret && !isFixed;
  // What remains besides `paste` is `selectAll`, which needs some text in the field.
  return command === 'paste' ? !isFixed : field.value !== '';
};

/** Anything that happens elsewhere closes the menu. */
const closeOnEventsOutside = (watched: Window, host: HTMLElement): (() => void) => {
  // One signal takes off all the listeners together, and closing a second time does nothing.
  const listeners = new AbortController();
  const close = () => {
    listeners.abort();
    host.remove();
  };
  const closeOutside = (event: Event) => {
    // From outside a closed shadow tree the path shows the host but not the buttons, so a press on
    // an item still counts as inside.
    if (!event.composedPath().includes(host)) close();
  };
  // Capturing lets the window see these events before the page's elements can stop them, and also
  // `blur`, which doesn't bubble.
  const options = { capture: true, signal: listeners.signal };
  for (const event of ['pointerdown', 'keydown', 'wheel', 'blur', 'resize'])
    watched.addEventListener(event, closeOutside, options);
  return close;
};

type Edit = (command: string) => void;

const openMenu = (watched: Window, edit: Edit, field: TextField, x: number, y: number): void => {
  const { document, innerWidth, innerHeight } = watched;
  const host = document.createElement('div');
  const close = closeOnEventsOutside(watched, host);
  const menu = document.createElement('menu');
  const style = document.createElement('style');
  style.textContent = STYLE;
  menu.style.colorScheme = getComputedStyle(document.documentElement).colorScheme;
  // The field keeps the focus and its selection.
  menu.addEventListener('pointerdown', (event) => event.preventDefault());
  menu.addEventListener('mousedown', (event) => event.preventDefault());
  for (const [command, label] of COMMANDS) {
    const item = document.createElement('button');
    item.textContent = label;
    item.disabled = !isPossible(command, field);
    // The menu goes first and the field gets the focus back, because `edit` is told the command
    // but not the field.
    item.addEventListener('click', () => {
      close();
      field.focus();
      edit(command);
    });
    menu.append(item);
  }
  host.attachShadow({ mode: 'closed' }).append(style, menu);
  document.documentElement.append(host);
  // The menu has a size only once it is in the document. In a window 1000 pixels wide, a menu of
  // 150 opened at 950 moves to 846, which leaves a margin of 4.
  menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth - 4)}px`;
  menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight - 4)}px`;
};

export const replaceBrowserMenu = (watched: Window, edit: Edit): void => {
  watched.addEventListener('contextmenu', (event) => {
    // A page that has handled the event itself keeps its own menu.
    if (event.defaultPrevented) return;
    // This comes before the search for a field, so elsewhere on the page no menu appears at all.
    event.preventDefault();
    const field = textFieldAt(event);
    if (field) openMenu(watched, edit, field, event.clientX, event.clientY);
  });
};
