import { createStore, type StoreApi } from 'zustand/vanilla';
import { clipRanges, nextRangeStart } from '../../model/clips.ts';
import { sourceTimeAt, type ViewerClip, type ViewerReport } from './model/viewer-clip.ts';

interface Playback {
  playing: boolean;
  /** Seconds of the preview. */
  position: number;
}

/** `sound` is a recorder that is heard in place of the video's own sound. */
export interface Screen {
  video: HTMLVideoElement;
  sound: HTMLAudioElement;
}

/** Plays a clip's preview, and of it only what is the clip's. */
export interface ClipPlayer {
  playback: StoreApi<Playback>;
  /** Tells what the video does, until the returned function is called. */
  attach(screen: Screen, tell: (report: ViewerReport) => void): () => void;
  /** The elements have the clip's addresses already. */
  load(clip: ViewerClip | null): void;
  toggle(): void;
}

const CLOSE = 0.001;
/** Seconds by which lips and words may part: up to the first unseen, up to the other one catches up. */
const [UNSEEN, CAUGHT_UP] = [0.02, 0.25];
const REPORT_MS = 50;
/** Of a video that can play on. */
const HAVE_FUTURE_DATA = 3;

/** Nothing is heard or seen of it yet. */
export const openAtStart = ({ video, sound }: Screen, clip: ViewerClip): void => {
  const start = clipRanges(clip)[0]?.start ?? 0;
  for (const element of clip.audioUrl ? [video, sound] : [video])
    if (Math.abs(element.currentTime - start) > CLOSE) element.currentTime = start;
};

export const createClipPlayer = (): ClipPlayer => {
  const playback = createStore<Playback>(() => ({ playing: false, position: 0 }));
  let video: HTMLVideoElement | null = null;
  let sound: HTMLAudioElement | null = null;
  let clip: ViewerClip | null = null;
  let tell: (report: ViewerReport) => void = () => {};
  let toldAt = 0;
  let frame = 0;

  const play = () => {
    // What cannot be played tells so itself.
    video?.play().catch(() => {});
  };

  /** The recorder is where the picture is, and as still. */
  const lead = () => {
    if (!video || !sound || !clip?.audioUrl) return;
    const isStill = video.paused || video.seeking || video.readyState < HAVE_FUTURE_DATA;
    const behind = video.currentTime - sound.currentTime;
    // To jump is heard, to hurry is not.
    const jumps = Math.abs(behind) > (isStill ? UNSEEN : CAUGHT_UP);
    if (jumps && !sound.seeking) sound.currentTime = video.currentTime;
    sound.playbackRate = jumps || Math.abs(behind) < UNSEEN ? 1 : 1 + behind / 2;
    if (isStill) sound.pause();
    else if (sound.paused) sound.play().catch(() => {});
  };

  const report = () => {
    const position = video?.currentTime ?? 0;
    const playing = Boolean(clip && video && !video.paused);
    toldAt = performance.now();
    playback.setState({ playing, position });
    const time = clip && (clip.ranges ? position : sourceTimeAt(clip.sourceRanges, position));
    tell({ id: clip?.id ?? null, path: clip?.path ?? null, playing, time });
  };

  /** A file that is still to be opened opens there. */
  const begin = () => {
    const first = clip && clipRanges(clip)[0];
    if (!video || !first) return;
    if (Math.abs(video.currentTime - first.start) > CLOSE) video.currentTime = first.start;
    if (clip?.autoplay) play();
  };
  /** What lies between the clip's ranges is left out. */
  const confine = () => {
    if (!video || !clip || video.seeking) return;
    const next = nextRangeStart(clipRanges(clip), video.currentTime);
    if (next === 'end') video.pause();
    else if (next !== null) video.currentTime = next;
  };
  /** A clip that was heard to its end begins again. */
  const start = () => {
    const ranges = clip ? clipRanges(clip) : [];
    if (!video || !ranges[0]) return;
    if (nextRangeStart(ranges, video.currentTime) === 'end') video.currentTime = ranges[0].start;
    else confine();
  };

  const watch = () => {
    if (!video || video.paused) return;
    confine();
    lead();
    if (performance.now() - toldAt >= REPORT_MS) report();
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(watch);
  };

  return {
    playback,
    attach: ({ video: element, sound: recorder }, listener) => {
      const listening = new AbortController();
      const on = (type: keyof HTMLMediaElementEventMap, ...acts: (() => void)[]) => {
        const react = () => {
          for (const act of acts) act();
        };
        element.addEventListener(type, react, { signal: listening.signal });
      };
      video = element;
      sound = recorder;
      tell = listener;
      on('seeking', lead);
      on('waiting', lead);
      on('playing', lead);
      on('seeked', confine, lead, report);
      on('play', start, report, watch);
      on('pause', lead, report);
      on('timeupdate', confine, report);
      return () => {
        listening.abort();
        element.pause();
        recorder.pause();
        video = null;
        sound = null;
      };
    },
    load: (next) => {
      clip = next;
      video?.pause();
      sound?.pause();
      if (video) video.muted = Boolean(clip?.audioUrl);
      begin();
      report();
    },
    toggle: () => {
      if (!clip || !video) return;
      if (video.paused) play();
      else video.pause();
    },
  };
};
