/** When that was done which is handled now; undefined for what nobody does by hand. */
const actionTime = (): number | undefined => (globalThis as { event?: Event }).event?.timeStamp;

/** Answers true once in each task of the page: what one user action changes belongs together. */
export const createOncePerTask = (): (() => boolean) => {
  let seen: { at?: number } | null = null;
  return () => {
    const at = actionTime();
    // A busy page handles the next press before any timer.
    if (seen && (at === undefined || at === seen.at)) return false;
    if (!seen)
      setTimeout(() => {
        seen = null;
      });
    seen = { at };
    return true;
  };
};
