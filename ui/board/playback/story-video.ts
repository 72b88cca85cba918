/** The film's shots follow each other on two videos; here is what each does. */

interface Cue {
  /** Of the place in the film that it is to show. */
  entryKey: string;
  url: string;
  /** Seconds of the source. */
  sourceTime: number;
  speed?: number;
  /** The cue's frame is there. */
  onFrame?: () => void;
  onError?: () => void;
}

type Wanted = Partial<Pick<Cue, 'sourceTime' | 'onFrame' | 'onError'>>;

const wired = new WeakMap<HTMLVideoElement, Wanted>();

const SAME_FRAME = 0.045;
const MOST_APART = 0.18;
/** At its very end a video has no frame. */
const AT_END = 0.04;

const settle = (video: HTMLVideoElement): void => {
  const { sourceTime, onFrame } = wired.get(video) ?? {};
  // While it plays, the time that was wanted has passed.
  if (sourceTime === undefined || video.seeking || !video.paused) return;
  const last = Number.isFinite(video.duration) ? video.duration - AT_END : sourceTime;
  const time = Math.max(0, Math.min(sourceTime, last));
  if (video.readyState >= 1 && Math.abs(video.currentTime - time) > SAME_FRAME)
    video.currentTime = time;
  else if (video.readyState >= 2) onFrame?.();
};

export const wireStoryVideo = (video: HTMLVideoElement): void => {
  if (wired.has(video)) return;
  wired.set(video, {});
  for (const event of ['loadedmetadata', 'seeked', 'canplay'])
    video.addEventListener(event, () => settle(video));
  video.addEventListener('error', () => wired.get(video)?.onError?.());
};

/** Has a frame ready, to be shown when its time comes. */
export const cueStoryVideo = (
  video: HTMLVideoElement,
  { entryKey, url, sourceTime, speed = 1, onFrame, onError }: Cue,
): void => {
  wireStoryVideo(video);
  video.pause();
  video.muted = true;
  wired.set(video, { sourceTime: Math.max(0, sourceTime), onFrame, onError });
  const isLoaded = video.dataset.url === url;
  Object.assign(video.dataset, { entryKey, url });
  if (!isLoaded) {
    video.src = url;
    video.load();
  }
  // Loading sets the speed back.
  video.defaultPlaybackRate = speed;
  video.playbackRate = speed;
  if (isLoaded) settle(video);
};

/** Keeps a video at the film's time; small differences are not worth a jump. */
export const syncStoryVideo = (
  video: HTMLVideoElement,
  sourceTime: number,
  playing: boolean,
): void => {
  wired.set(video, { ...wired.get(video), sourceTime: Math.max(0, sourceTime) });
  const isApart = Math.abs(video.currentTime - sourceTime) > MOST_APART;
  if (video.readyState >= 1 && !video.seeking && isApart) video.currentTime = sourceTime;
  if (!playing) video.pause();
  else if (video.paused) video.play().catch(() => {});
};
