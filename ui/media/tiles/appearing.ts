/** The tiles of a clip that was just opened appear one after another; those scrolled to are there. */
export interface Appearing {
  begin(clip: number): void;
  /** Milliseconds that a tile waits; none once its clip is open. */
  delayOf(clip: number, place: number): number | undefined;
}

const LAST_MS = 350;
const NEXT_MS = 14;

export const createAppearing = (): Appearing => {
  let opening = { clip: 0, at: 0 };
  return {
    begin: (clip) => {
      opening = { clip, at: performance.now() };
    },
    delayOf: (clip, place) => {
      const isOpening = clip === opening.clip && performance.now() - opening.at < LAST_MS;
      return isOpening ? Math.min(LAST_MS, place * NEXT_MS) : undefined;
    },
  };
};
