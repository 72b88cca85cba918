import { createStore, type StoreApi } from 'zustand/vanilla';
import { clipRanges, nextRangeStart } from '../../model/clips.ts';
import { sourceTimeAt, type ViewerClip, type ViewerReport } from './model/viewer-clip.ts';

interface Playback {
  playing: boolean;
  /** Seconds of the preview. */
  position: number;
}

/** Plays a clip's preview, and of it only what is the clip's. */
export interface ClipPlayer {
  playback: StoreApi<Playback>;
  /** Tells what the video does, until the returned function is called. */
  attach(video: HTMLVideoElement, tell: (report: ViewerReport) => void): () => void;
  /** The video has the clip's address already. */
  load(clip: ViewerClip | null): void;
  toggle(): void;
}

const CLOSE = 0.001;
const REPORT_MS = 50;

export const createClipPlayer = (): ClipPlayer => {
  const playback = createStore<Playback>(() => ({ playing: false, position: 0 }));
  let video: HTMLVideoElement | null = null;
  let clip: ViewerClip | null = null;
  let tell: (report: ViewerReport) => void = () => {};
  let toldAt = 0;
  let frame = 0;

  const play = () => {
    // What cannot be played tells so itself.
    video?.play().catch(() => {});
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
    if (performance.now() - toldAt >= REPORT_MS) report();
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(watch);
  };

  return {
    playback,
    attach: (element, listener) => {
      const listening = new AbortController();
      const on = (type: keyof HTMLMediaElementEventMap, ...acts: (() => void)[]) => {
        for (const act of acts) element.addEventListener(type, act, { signal: listening.signal });
      };
      video = element;
      tell = listener;
      on('seeked', confine, report);
      on('play', start, report, watch);
      on('pause', report);
      on('timeupdate', confine, report);
      return () => {
        listening.abort();
        element.pause();
        video = null;
      };
    },
    load: (next) => {
      clip = next;
      video?.pause();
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
