import type { Revisions } from './revisions.ts';

declare global {
  interface Window {
    __tovixRevisionActive?: boolean;
  }
}

/** Lets the whole window know while a revision is worked on, until the returned function is called. */
export const signalRevisions = ({ state }: Pick<Revisions, 'state'>): (() => void) => {
  const tell = (active: boolean): void => {
    window.__tovixRevisionActive = active;
    window.dispatchEvent(new CustomEvent('tovix:revision-activity', { detail: active }));
  };
  const stop = state.subscribe(({ isAccepted }, before) => {
    if (isAccepted !== before.isAccepted) tell(isAccepted);
  });
  return () => {
    stop();
    if (state.getState().isAccepted) tell(false);
  };
};
