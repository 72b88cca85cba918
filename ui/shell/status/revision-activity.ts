import { useSyncExternalStore } from 'react';

declare global {
  interface Window {
    __tovixRevisionActive?: boolean;
  }
}

const EVENT = 'tovix:revision-activity';

const listen = (changed: () => void): (() => void) => {
  const hear = (event: Event) => {
    window.__tovixRevisionActive = (event as CustomEvent<boolean>).detail;
    changed();
  };
  window.addEventListener(EVENT, hear);
  return () => window.removeEventListener(EVENT, hear);
};

/** Whether the board has a revision that the user asked for in hand. */
export const useRevisionActive = (): boolean =>
  useSyncExternalStore(listen, () => window.__tovixRevisionActive === true);
