import { desktopBridge } from '../../bridge.ts';

/** Tells the back-end while a button is held in either window: it moves no pointer then. */
export const reportPointer = (windows: Window[], signal: AbortSignal): void => {
  let isDown = false;
  const tell = (now: boolean) => {
    if (now !== isDown) desktopBridge()?.storageWindowPointer(now);
    isDown = now;
  };
  const options = { capture: true, signal };
  for (const view of windows) {
    view.addEventListener('pointerdown', () => tell(true), options);
    for (const end of ['pointerup', 'pointercancel'] as const)
      view.addEventListener(end, () => tell(false), options);
    // What is released outside of both windows is only seen by the next move.
    view.addEventListener('pointermove', ({ buttons }) => buttons === 0 && tell(false), options);
  }
  signal.addEventListener('abort', () => tell(false));
};
