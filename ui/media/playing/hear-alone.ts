/** Ends what plays now. */
let pauseOther: (() => void) | null = null;

/** For whatever begins to play: a page shows many songs and films, and one of them is heard. */
export const hearAlone = (pause: () => void): void => {
  if (pauseOther !== pause) pauseOther?.();
  pauseOther = pause;
};
