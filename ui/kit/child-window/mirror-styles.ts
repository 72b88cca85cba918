const COPY = 'data-mirrored-style';

/** Keeps another window's page looking like this one, until the returned function is called. */
export const mirrorStyles = (page: Document): (() => void) => {
  const copyStyles = () => {
    for (const old of page.head.querySelectorAll(`[${COPY}]`)) old.remove();
    for (const style of document.head.querySelectorAll('style, link[rel="stylesheet"]')) {
      const copy = page.importNode(style, true) as HTMLElement;
      copy.setAttribute(COPY, '');
      // The page has no address of its own that a relative one could follow.
      if (style instanceof HTMLLinkElement) copy.setAttribute('href', style.href);
      page.head.append(copy);
    }
  };
  const copyTheme = () => {
    const { className, dataset } = document.documentElement;
    page.documentElement.className = className;
    if (dataset.theme === undefined) page.documentElement.removeAttribute('data-theme');
    else page.documentElement.dataset.theme = dataset.theme;
  };
  copyStyles();
  copyTheme();
  const styles = new MutationObserver(copyStyles);
  styles.observe(document.head, { childList: true, subtree: true, characterData: true });
  const theme = new MutationObserver(copyTheme);
  theme.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] });
  return () => {
    styles.disconnect();
    theme.disconnect();
  };
};
