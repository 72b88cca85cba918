interface Release {
  /** The pointer is up already. */
  released: boolean;
  /** In which it was pressed. */
  view?: Window;
}

/** The click that ends a drag presses nothing. */
export const swallowClick = ({ released, view = window }: Release): void => {
  const listening = new AbortController();
  const { signal } = listening;
  const endSoon = () => setTimeout(() => listening.abort());
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  view.addEventListener('click', swallow, { capture: true, signal });
  // A busy page hears of the next press before its timers run, and a pointer that was taken away is
  // never released.
  view.addEventListener('pointerdown', () => listening.abort(), { capture: true, signal });
  if (released) endSoon();
  else view.addEventListener('pointerup', endSoon, { capture: true, signal });
};
