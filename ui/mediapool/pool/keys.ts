import { desktopBridge } from '../../bridge.ts';
import { listenToKeys } from '../../shared/keyboard.ts';

const OTHERS = 'input, textarea, button';

/** Space shows a clip of the grid as the system does, while the grid holds the focus. */
export const followGridKeys = (
  grid: HTMLElement,
  shownFile: () => string | undefined,
): (() => void) =>
  listenToKeys(
    () => grid,
    (event) => {
      const { key, metaKey, ctrlKey, target } = event;
      if (key !== ' ' || metaKey || ctrlKey || !(target instanceof Element)) return;
      if (!grid.contains(target) || target.closest(OTHERS)) return;
      event.preventDefault();
      const path = shownFile();
      if (path)
        void desktopBridge()
          ?.quickLook(path)
          .catch(() => {});
    },
  );
