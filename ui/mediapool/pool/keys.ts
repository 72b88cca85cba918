import { desktopBridge } from '../../bridge.ts';

const OTHERS = 'input, textarea, button';

/** Space shows a clip of the grid as the system does, before anything else takes the key. */
export const followGridKeys = (
  grid: HTMLElement,
  shownFile: () => string | undefined,
): (() => void) => {
  const press = (event: KeyboardEvent) => {
    const { key, metaKey, ctrlKey, target } = event;
    if (key !== ' ' || metaKey || ctrlKey || !(target instanceof Element)) return;
    if (!grid.contains(target) || target.closest(OTHERS)) return;
    event.preventDefault();
    event.stopPropagation();
    const path = shownFile();
    if (path)
      void desktopBridge()
        ?.quickLook(path)
        .catch(() => {});
  };
  window.addEventListener('keydown', press, { capture: true });
  return () => window.removeEventListener('keydown', press, { capture: true });
};
