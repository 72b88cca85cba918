interface Release {
  /** The pointer is up already. */
  released: boolean;
  /** In which it was pressed. */
  view?: Window;
}

/** The click that ends a drag presses nothing. */
export const swallowClick = ({ released, view = window }: Release): void => {
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const listenNoMore = () => {
    setTimeout(() => view.removeEventListener('click', swallow, true));
  };
  view.addEventListener('click', swallow, true);
  if (released) {
    listenNoMore();
    return;
  }
  // A pointer that was taken away is never released: its next press is a new one.
  for (const type of ['pointerup', 'pointerdown'])
    view.addEventListener(type, listenNoMore, { once: true, capture: true });
};
