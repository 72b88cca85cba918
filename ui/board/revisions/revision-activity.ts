import type { Revisions } from './revisions.ts';

declare global {
  interface Window {
    __tovixRevisionActive?: boolean;
  }
}

/** Boards whose revision is worked on. */
const working = new Set<object>();

/** Lets the whole window know while a revision is worked on, until the returned function is called. */
export const signalRevisions = ({ state }: Pick<Revisions, 'state'>): (() => void) => {
  const tell = (isWorking: boolean): void => {
    if (isWorking) working.add(state);
    else working.delete(state);
    const active = working.size > 0;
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
