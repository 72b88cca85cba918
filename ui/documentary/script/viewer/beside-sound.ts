import { clamp } from '../../../shared/clamp.ts';

/** `sound` is a recorder that is heard in place of the video's own sound. */
export interface Screen {
  video: HTMLVideoElement;
  sound: HTMLAudioElement;
}

export const CLOSE = 0.001;
/** Seconds by which lips and words may part unseen. */
const UNSEEN = 0.02;
/** Seconds of the picture's way: to open another place takes longer than to hurry there. */
const HURRIED = 1;
/** How fast a picture may run that catches up, or is caught up with. */
const [SLOWEST, FASTEST] = [0.25, 4];
/** Of a video that can play on. */
const HAVE_FUTURE_DATA = 3;

/**
 * Has a muted picture go with a recorder, which is heard long before the picture is open: each call
 * brings it to where the recorder is, and as still.
 */
export const besideSound = ({ video, sound }: Screen): (() => void) => {
  /** What the picture was told last. By its own controls it does something else: that holds for both. */
  let isPlaying = false;
  let sentTo = video.currentTime;
  let isOpening = true;
  /** Seconds by which the picture was late when it was open. */
  let late = 0;

  const send = (place: number) => {
    sentTo = place;
    video.currentTime = place;
  };

  const obey = () => {
    if (video.seeking && Math.abs(video.currentTime - sentTo) > CLOSE) {
      sentTo = video.currentTime;
      sound.currentTime = sentTo;
    }
    if (video.ended || video.paused !== isPlaying) return;
    isPlaying = !isPlaying;
    if (isPlaying) sound.play().catch(() => {});
    else sound.pause();
  };

  return () => {
    obey();
    if (isPlaying === sound.paused) {
      isPlaying = !isPlaying;
      if (isPlaying) video.play().catch(() => {});
      else video.pause();
    }
    const place = Math.min(sound.currentTime, video.duration || Number.POSITIVE_INFINITY);
    const behind = place - video.currentTime;
    if (!isPlaying) {
      if (Math.abs(behind) > 2 * UNSEEN) send(place);
      return;
    }
    if (video.seeking || video.readyState < HAVE_FUTURE_DATA) {
      isOpening = true;
      return;
    }
    if (isOpening) late = Math.abs(behind);
    isOpening = false;
    // Sent after the recorder again and again, a picture that opens slowly would never be there.
    if (Math.abs(behind) > HURRIED + late) return send(place);
    const rate = Math.abs(behind) < UNSEEN ? 1 : clamp(1 + 6 * behind, SLOWEST, FASTEST);
    if (video.playbackRate !== rate) video.playbackRate = rate;
  };
};
