/** A film's versions show the same at the same second. */

/** Where the system refuses sound without a click on the film itself, it plays muted. */
export const startFilm = (video: HTMLVideoElement): void => {
  video.play().catch(() => {
    video.muted = true;
    video.play().catch(() => {});
  });
};

const heard = (video: HTMLVideoElement, event: string): Promise<void> =>
  new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(video.error), { once: true });
  });

const showStill = (video: HTMLVideoElement, still: HTMLCanvasElement): void => {
  still.width = video.videoWidth;
  still.height = video.videoHeight;
  if (still.width > 0) still.getContext('2d')?.drawImage(video, 0, 0);
  still.hidden = still.width === 0;
};

/** Goes on with another version where the film is; answers false and goes back when it cannot. */
export const swapFilm = async (
  video: HTMLVideoElement,
  /** Lies over the film and shows its last picture until the next one is there. */
  still: HTMLCanvasElement,
  url: string,
): Promise<boolean> => {
  const { currentTime, paused, playbackRate, src } = video;
  showStill(video, still);
  const playFrom = async (version: string) => {
    video.src = version;
    await heard(video, 'loadedmetadata');
    const isThere = heard(video, 'seeked');
    video.playbackRate = playbackRate;
    video.currentTime = currentTime;
    await isThere;
    if (!paused) startFilm(video);
  };
  try {
    await playFrom(url);
    return true;
  } catch {
    await playFrom(src).catch(() => {});
    return false;
  } finally {
    still.hidden = true;
  }
};
