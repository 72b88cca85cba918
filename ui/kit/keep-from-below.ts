/**
 * For what the first half of a double-click takes away, as a question or a list of projects: the second
 * half would press what is there then.
 */
export const keepFromBelow = (view: Window = window): void => {
  const guard = new AbortController();
  const hear = (event: MouseEvent) => {
    if (event.detail < 2) return guard.abort();
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const)
    view.addEventListener(type, hear, { capture: true, signal: guard.signal });
};
