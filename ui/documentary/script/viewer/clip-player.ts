/*
 * Plays a clip on a video, or on a separate recorder with the muted video beside it, and keeps
 * playback inside the clip's ranges. The element that is heard leads: its events and a frame loop
 * run `confine`, then `follow`, then `report`, so the picture goes to the corrected place and the
 * report tells of it. `attach` comes before `load`, because a clip is opened only when there is a
 * screen. The current screen, clip and follower are shared by all of these functions.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { clipRanges, nextRangeStart } from '../../model/clips.ts';
import { besideSound, CLOSE, type Screen } from './beside-sound.ts';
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
  attach(screen: Screen, tell: (report: ViewerReport) => void): () => void;
  /** The elements have the clip's addresses already. */
  load(clip: ViewerClip | null): void;
  toggle(): void;
}

/**
 * Holds back only the frame loop; media events report at once.
 */
const REPORT_MS = 50;

/** Nothing is heard or seen of it yet. */
export const openAtStart = ({ video, sound }: Screen, clip: ViewerClip): void => {
  const start = clipRanges(clip)[0]?.start ?? 0;
  // An element already in place is left alone, as even an equal assignment would start a seek.
  for (const element of clip.audioUrl ? [video, sound] : [video])
    if (Math.abs(element.currentTime - start) > CLOSE) element.currentTime = start;
};

const listen = (
  element: HTMLMediaElement,
  reactions: Partial<Record<keyof HTMLMediaElementEventMap, () => void>>,
): (() => void) => {
  // One signal for all listeners, so a single abort takes them off together.
  const listening = new AbortController();
  const { signal } = listening;
  for (const [type, react] of Object.entries(reactions))
    element.addEventListener(type, react, { signal });
  return () => listening.abort();
};

export const createClipPlayer = (): ClipPlayer => {
  const playback = createStore<Playback>(() => ({ playing: false, position: 0 }));
  let screen: Screen | null = null;
  let clip: ViewerClip | null = null;
  let tell: (report: ViewerReport) => void = () => {};
  let toldAt = 0;
  let frame = 0;
  /** Brings the picture to where the recorder is; null where the picture has the sound itself. */
  let beside: (() => void) | null = null;

  // Worked out at each call, since the next clip may be heard from the other element.
  const heard = (): HTMLMediaElement | null =>
    screen && (clip?.audioUrl ? screen.sound : screen.video);
  const follow = () => beside?.();

  const play = () => {
    const element = heard();
    // What cannot be played tells so itself.
    element?.play().catch(() => {});
    follow();
  };
  const pause = () => {
    heard()?.pause();
    follow();
  };

  const report = () => {
    const element = heard();
    const position = element?.currentTime ?? 0;
    const playing = Boolean(clip && element && !element.paused);
    toldAt = performance.now();
    playback.setState({ playing, position });
    // With `ranges` the element plays the source itself and its time is the answer. A preview's
    // time has to be mapped: with source ranges 10–12 and 20–23, second 3 is 21.
    const time = clip && (clip.ranges ? position : sourceTimeAt(clip.sourceRanges, position));
    tell({ id: clip?.id ?? null, path: clip?.path ?? null, playing, time });
  };

  /** A file that is still to be opened opens there. */
  const begin = () => {
    // Cleared first, so that a clip without ranges or recorder does not keep the follower of the
    // one before.
    beside = null;
    if (!screen || !clip || clipRanges(clip).length === 0) return;
    openAtStart(screen, clip);
    // Made after `openAtStart`, since it takes the video's place at this moment as the last one it
    // was sent to; the opening seek would otherwise look like one by the user.
    if (clip.audioUrl) beside = besideSound(screen);
    if (clip.autoplay) play();
  };
  /** What lies between the clip's ranges is left out. */
  const confine = () => {
    const element = heard();
    // During a seek nothing is corrected; the `seeked` event brings another call.
    if (!element || !clip || element.seeking) return;
    const next = nextRangeStart(clipRanges(clip), element.currentTime);
    if (next === 'end') pause();
    else if (next !== null) element.currentTime = next;
  };
  /** A clip that was heard to its end begins again. */
  const start = () => {
    const element = heard();
    const ranges = clip ? clipRanges(clip) : [];
    if (!element || !ranges[0]) return;
    // Runs on the `play` event, so the element's own controls restart a finished clip as well as
    // `toggle` does.
    if (nextRangeStart(ranges, element.currentTime) === 'end')
      element.currentTime = ranges[0].start;
    else confine();
  };

  // `timeupdate` comes too seldom to cut exactly at the end of a range, hence a check in each
  // frame. The loop ends by itself on a pause, and cancelling the earlier frame keeps a second
  // `play` event from starting another loop.
  const watch = () => {
    if (!heard() || heard()?.paused) return;
    confine();
    follow();
    if (performance.now() - toldAt >= REPORT_MS) report();
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(watch);
  };

  return {
    playback,
    attach: (shown, listener) => {
      const { video, sound } = shown;
      const listenTo = (element: HTMLMediaElement) => {
        const act =
          (...acts: (() => void)[]) =>
          () => {
            // Asked when the event comes, not when listening begins, because `load` can change
            // which element is heard.
            if (element === heard()) for (const act of acts) act();
          };
        return listen(element, {
          seeked: act(confine, follow, report),
          play: act(start, follow, report, watch),
          pause: act(follow, report),
          timeupdate: act(confine, follow, report),
        });
      };
      // The third set lets the picture's own controls reach the recorder; without a follower it
      // does nothing.
      const leaves = [
        listenTo(video),
        listenTo(sound),
        listen(video, { seeking: follow, play: follow, pause: follow }),
      ];
      screen = shown;
      tell = listener;
      return () => {
        // Listeners go first, so the pauses that follow are not reported to someone who has left.
        for (const leave of leaves) leave();
        video.pause();
        sound.pause();
        screen = null;
        beside = null;
      };
    },
    load: (next) => {
      // Both are stopped, since the next clip may be heard from the other element and the first
      // would play on.
      screen?.video.pause();
      screen?.sound.pause();
      clip = next;
      if (screen) {
        screen.video.muted = Boolean(clip?.audioUrl);
        // The follower may have left the picture running at up to four times its speed.
        screen.video.playbackRate = 1;
      }
      begin();
      report();
    },
    toggle: () => {
      if (!clip || !screen) return;
      if (heard()?.paused) play();
      else pause();
    },
  };
};
