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
  if (released) listenNoMore();
  else view.addEventListener('pointerup', listenNoMore, { once: true, capture: true });
};
