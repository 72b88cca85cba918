import { createStore, type StoreApi } from 'zustand/vanilla';
import type { StorageWindowGeometry } from '../../../common/bridge/shell.ts';
import { desktopBridge } from '../../bridge.ts';
import { openChildWindow } from '../../kit/child-window/open-child-window.ts';
import { pause } from '../../shared/pause.ts';
import type { CanvasRef } from '../canvas/canvas-ref.ts';
import { firstWindowArea } from '../model/storage/panel-rect.ts';
import { forwardKeys } from './forward-keys.ts';
import { reportPointer } from './report-pointer.ts';

/** Where the Storage panel is drawn: in a window of its own, or above the board. */
export interface StorageHost {
  container: HTMLElement;
  /** Null while it is in the board's own page. */
  window: Window | null;
  /** Where both windows are on the screen, as they were last told. */
  geometry: StoreApi<StorageWindowGeometry>;
}

const NAME = 'tovix-storage';
const NOWHERE: StorageWindowGeometry = { main: null, storage: null, maximized: false };
const FAREWELL_MS = 400;
const LOOK_MS = 50;
const MOST_LOOKS = 40;

interface Listener {
  /** Of the board that the panel belongs to. */
  canvas: CanvasRef;
  show(host: StorageHost | null): void;
  /** The user closed the window. */
  onClosed(): void;
}

/** The returned function takes the panel away. Whatever goes wrong with its window, it is there. */
export const openStorageHost = ({ canvas, show, onClosed }: Listener): (() => void) => {
  const bridge = desktopBridge();
  const closing = new AbortController();
  const { signal } = closing;
  const geometry = createStore(() => NOWHERE);
  /** Null while there is no window. */
  let leaveWindow: (() => void) | null = null;

  const fallBack = () => {
    leaveWindow?.();
    if (signal.aborted) return;
    const container = document.createElement('div');
    document.body.append(container);
    signal.addEventListener('abort', () => container.remove());
    show({ container, window: null, geometry });
  };

  const openWindow = async (): Promise<void> => {
    // A window that was just closed would be opened again, and then close.
    for (let looks = 0; looks < MOST_LOOKS; looks++) {
      geometry.setState((await bridge?.storageWindowState()) ?? NOWHERE);
      if (!geometry.getState().storage || signal.aborted) break;
      await pause(LOOK_MS);
    }
    if (signal.aborted) return;
    const { main } = geometry.getState();
    if (!main) return fallBack();
    const area = firstWindowArea(main);
    const own = await openChildWindow({ name: NAME, title: 'Storage', area, onClosed });
    if (!own) return fallBack();
    const listening = new AbortController();
    leaveWindow = () => {
      leaveWindow = null;
      listening.abort();
      own.close();
    };

    // What it shows is drawn in a task of its own.
    await pause(0);
    if (signal.aborted) return leaveWindow?.();
    const { container, view } = own;
    forwardKeys(view, canvas);
    reportPointer([window, view], listening.signal);
    show({ container, window: view, geometry });
    requestAnimationFrame(() => bridge?.storageWindowShow());
  };

  const stopListening = bridge?.onStorageWindowGeometry((now) => {
    // The end of an earlier window is heard here too.
    const isGone = leaveWindow !== null && geometry.getState().storage && !now.storage;
    geometry.setState(now);
    // A window that its user closed says so itself, though perhaps later.
    if (isGone) setTimeout(fallBack, FAREWELL_MS);
  });
  if (bridge) openWindow().catch(fallBack);
  else fallBack();

  return () => {
    stopListening?.();
    leaveWindow?.();
    closing.abort();
    show(null);
  };
};
