/** A film's versions show the same at the same second. */

/** Where the system refuses sound without a click on the film itself, it plays muted. */
export const startFilm = (video: HTMLVideoElement): void => {
  video.play().catch((error: DOMException) => {
    // A film that was paused, or swapped, before it began is refused by another name.
    if (error.name !== 'NotAllowedError') return;
    video.muted = true;
    video.play().catch(() => {});
  });
};

const heard = (video: HTMLVideoElement, event: string): Promise<void> =>
  new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(video.error), { once: true });
  });

/** Resolves with the next picture: a video says that it is at its place a moment before that is seen. */
const nextPicture = (video: HTMLVideoElement): Promise<void> => {
  const askedAt = performance.now();
  return new Promise((resolve) => {
    const hear: VideoFrameRequestCallback = (_now, { presentationTime }) => {
      if (presentationTime >= askedAt) resolve();
      else video.requestVideoFrameCallback(hear);
    };
    video.requestVideoFrameCallback(hear);
  });
};

const showStill = (video: HTMLVideoElement, still: HTMLCanvasElement): void => {
  still.width = video.videoWidth;
  still.height = video.videoHeight;
  if (still.width > 0) still.getContext('2d')?.drawImage(video, 0, 0);
  still.hidden = still.width === 0;
};

/** Goes on with another version where the film is; rejects when that one cannot be played. */
export const swapFilm = async (
  video: HTMLVideoElement,
  /** Lies over the film and shows its last picture until the next one is there. */
  still: HTMLCanvasElement,
  url: string,
): Promise<void> => {
  // The film plays on while the other one is fetched, perhaps from a drive that has to wake up.
  const fetched = document.createElement('video');
  fetched.src = url;
  await heard(fetched, 'loadeddata');

  showStill(video, still);
  const { currentTime, paused, playbackRate } = video;
  video.src = url;
  await heard(video, 'loadedmetadata');
  const isThere = heard(video, 'seeked');
  const isSeen = nextPicture(video);
  video.playbackRate = playbackRate;
  video.currentTime = currentTime;
  await isThere;
  if (!paused) startFilm(video);
  await isSeen;
  still.hidden = true;
};
