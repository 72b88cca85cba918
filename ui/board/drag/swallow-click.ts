/** The click that ends a drag presses nothing; `released` tells that the pointer is up already. */
export const swallowClick = ({ released }: { released: boolean }): void => {
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const listenNoMore = () => {
    setTimeout(() => window.removeEventListener('click', swallow, true));
  };
  window.addEventListener('click', swallow, true);
  if (released) listenNoMore();
  else window.addEventListener('pointerup', listenNoMore, { once: true, capture: true });
};
