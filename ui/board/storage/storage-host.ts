import type { StorageWindowGeometry } from '../../../common/bridge/shell.ts';
import { desktopBridge } from '../../bridge.ts';
import { pause } from '../../shared/pause.ts';
import { firstWindowArea } from '../model/storage/panel-rect.ts';
import { forwardKeys } from './forward-keys.ts';
import { mirrorStyles } from './mirror-styles.ts';

/** Where the Storage panel is drawn: in a window of its own, or above the board. */
export interface StorageHost {
  container: HTMLElement;
  /** Null while it is in the board's own page. */
  window: Window | null;
  /** Where both windows are on the screen, as they were last told. */
  geometry: () => StorageWindowGeometry;
}

const NAME = 'tovix-storage';
const NOWHERE: StorageWindowGeometry = { main: null, storage: null, maximized: false };
const FAREWELL_MS = 400;
const LOOK_MS = 50;
const MOST_LOOKS = 40;
/** Shown until the styles of the page are there. */
const GROUND = '#15171b';

interface Listener {
  show(host: StorageHost | null): void;
  /** The user closed the window. */
  onClosed(): void;
}

/** Tells the back-end while a button is held in either window: it moves no pointer then. */
const reportPointer = (windows: Window[], signal: AbortSignal): void => {
  const tell = (isDown: boolean) => desktopBridge()?.storageWindowPointer(isDown);
  const options = { capture: true, signal };
  for (const view of windows) {
    view.addEventListener('pointerdown', () => tell(true), options);
    for (const end of ['pointerup', 'pointercancel'] as const)
      view.addEventListener(end, () => tell(false), options);
  }
  signal.addEventListener('abort', () => tell(false));
};

/** The returned function takes the panel away. Whatever goes wrong with its window, it is there. */
export const openStorageHost = ({ show, onClosed }: Listener): (() => void) => {
  const bridge = desktopBridge();
  const closing = new AbortController();
  const { signal } = closing;
  let geometry = NOWHERE;
  let leaveWindow = () => {};

  const place = (body: HTMLElement, view: Window | null) => {
    // Also after a window that is gone with all that was in it.
    const container = document.createElement('div');
    body.append(container);
    signal.addEventListener('abort', () => container.remove());
    show({ container, window: view, geometry: () => geometry });
  };

  const fallBack = () => {
    leaveWindow();
    if (!signal.aborted) place(document.body, null);
  };

  const openWindow = async (): Promise<void> => {
    // One that was just closed would be opened again, and then close.
    for (let looks = 0; looks < MOST_LOOKS; looks++) {
      geometry = (await bridge?.storageWindowState()) ?? NOWHERE;
      if (!geometry.storage || signal.aborted) break;
      await pause(LOOK_MS);
    }
    if (signal.aborted) return;
    if (!geometry.main) return fallBack();
    const { left, top, width, height } = firstWindowArea(geometry.main);
    const view = window.open(
      'about:blank',
      NAME,
      `popup=yes,left=${left},top=${top},width=${width},height=${height}`,
    );
    if (!view) return fallBack();
    const listening = new AbortController();
    leaveWindow = () => {
      leaveWindow = () => {};
      listening.abort();
      if (!view.closed) view.close();
    };

    // What it shows is drawn in a task of its own.
    await pause(0);
    if (signal.aborted) return;
    const page = view.document;
    page.title = 'Storage';
    const base = page.createElement('base');
    base.href = document.baseURI;
    page.head.append(base);
    listening.signal.addEventListener('abort', mirrorStyles(page));
    Object.assign(page.body.style, {
      ...{ margin: '0', overflow: 'hidden', background: GROUND, minWidth: '0', minHeight: '0' },
    });
    const options = { signal: listening.signal };
    // A dropped file would be opened in place of the panel.
    for (const type of ['dragover', 'drop'])
      view.addEventListener(type, (event) => event.preventDefault(), options);
    view.addEventListener('pagehide', onClosed, options);
    forwardKeys(view);
    reportPointer([window, view], listening.signal);
    place(page.body, view);
    requestAnimationFrame(() => bridge?.storageWindowShow());
  };

  const stopListening = bridge?.onStorageWindowGeometry((now) => {
    const isGone = geometry.storage !== null && !now.storage;
    geometry = now;
    // One that its user closed says so itself, though perhaps later.
    if (isGone) setTimeout(fallBack, FAREWELL_MS);
  });
  if (bridge) openWindow().catch(fallBack);
  else fallBack();

  return () => {
    stopListening?.();
    leaveWindow();
    closing.abort();
    show(null);
  };
};
