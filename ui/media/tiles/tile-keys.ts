import { desktopBridge } from '../../bridge.ts';
import { listenToKeys } from '../../shared/keyboard.ts';

const CONTROLS = 'input, textarea, button';

/**
 * Space shows a file in the system's quick look while the focus is among the tiles, until the returned
 * function is called. `shownFile`: under the pointer, or pressed last.
 */
export const followTileKeys = (
  tiles: () => Element | null,
  shownFile: () => string | undefined,
): (() => void) =>
  listenToKeys(tiles, (press) => {
    const { key, metaKey, ctrlKey, target } = press;
    const isAmongTiles = target instanceof Element && tiles()?.contains(target) === true;
    if (key !== ' ' || metaKey || ctrlKey || !isAmongTiles || target.closest(CONTROLS)) return;
    press.preventDefault();
    const path = shownFile();
    if (path)
      void desktopBridge()
        ?.quickLook(path)
        .catch(() => {});
  });
