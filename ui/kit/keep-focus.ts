/**
 * For a control whose key has just given it another place in the page: it loses the focus there, and
 * the next key would do nothing.
 */
export const keepFocus = (control: HTMLElement): void =>
  queueMicrotask(() => {
    if (control.ownerDocument.activeElement !== control) control.focus();
  });
