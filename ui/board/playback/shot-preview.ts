import { createStore, type StoreApi } from 'zustand/vanilla';
import { desktopBridge } from '../../bridge.ts';
import {
  closeHoverScrub,
  hoverScrubFrame,
  hoverScrubFrameSync,
  openHoverScrub,
  type ScrubFrame,
  type ScrubSessionInfo,
} from '../../media/scrub/hover-scrub.ts';
import { paintScrubFrame } from '../../media/scrub/paint-scrub-frame.ts';

/** A stretch of a source, to be looked at with the pointer. */
export interface PreviewedShot {
  path: string;
  name: string;
  /** Seconds of the source. */
  start: number;
  span: number;
  rotation: number | null;
}

export interface PreviewState {
  /** Null when no shot is under the pointer. */
  shot: PreviewedShot | null;
  /** Seconds of the source. */
  time: number;
}

/** Shows the shot under the pointer, frame by frame, on its tile and in the viewer. */
export interface ShotPreview {
  state: StoreApi<PreviewState>;
  /** The viewer's canvas; null when it goes away. */
  attach(canvas: HTMLCanvasElement | null): void;
  enter(shot: PreviewedShot, canvas: HTMLCanvasElement, share: number): void;
  /** The pointer went on, to this share of the tile's width. */
  move(share: number): void;
  leave(): void;
}

const WIDTH = 640;
/** Between two tiles the viewer does not return to the film. */
const LINGER_MS = 90;
const MOST_REFINEMENTS = 240;
/** The back-end's decoder reads ahead in short shots. */
const READ_AHEAD_SECONDS = 4;
const MOST_READS = 140;

interface Parts {
  /** The film itself plays: nothing else is shown then. */
  isPlaying: () => boolean;
}

export const createShotPreview = ({ isPlaying }: Parts): ShotPreview => {
  const state = createStore<PreviewState>(() => ({ shot: null, time: 0 }));
  let viewer: HTMLCanvasElement | null = null;
  let tile: HTMLCanvasElement | null = null;
  let session: ScrubSessionInfo | null = null;
  let share = 0;
  let refinements = 0;
  let request = 0;
  let ending: ReturnType<typeof setTimeout> | undefined;

  const timeOf = ({ start, span }: PreviewedShot): number => start + share * span;

  const paint = (shot: PreviewedShot, frame: ScrubFrame | null): void => {
    if (state.getState().shot !== shot || !tile || isPlaying()) return;
    paintScrubFrame(tile, frame, session);
    paintScrubFrame(viewer, frame, session);
    state.setState({ time: timeOf(shot) });
  };

  const draw = (): void => {
    request = 0;
    const { shot } = state.getState();
    if (!shot || !session) return;
    const best = hoverScrubFrameSync(timeOf(shot));
    if (!best) {
      void hoverScrubFrame(timeOf(shot)).then((frame) => paint(shot, frame));
      return;
    }
    paint(shot, best);
    if (!best.exact && ++refinements < MOST_REFINEMENTS) drawSoon();
  };
  const drawSoon = (): void => {
    request ||= requestAnimationFrame(draw);
  };

  const readAhead = async (shot: PreviewedShot): Promise<void> => {
    const end = shot.start + shot.span;
    for (let reads = 0; reads < MOST_READS; reads++) {
      const buffered = (await desktopBridge()?.scrubExtend()) ?? -1;
      if (state.getState().shot !== shot || buffered < 0 || buffered >= end) return;
    }
  };

  const leaveTile = (): void => {
    if (tile) tile.style.opacity = '0';
    tile = null;
    session = null;
  };

  return {
    state,
    attach: (canvas) => {
      viewer = canvas;
    },

    enter: (shot, canvas, at) => {
      if (isPlaying()) return;
      clearTimeout(ending);
      leaveTile();
      tile = canvas;
      share = at;
      refinements = 0;
      state.setState({ shot, time: timeOf(shot) });
      void openHoverScrub(shot.path, WIDTH, { rotation: shot.rotation }).then((opened) => {
        if (!opened || state.getState().shot !== shot || tile !== canvas) return;
        session = opened;
        drawSoon();
        if (opened.engine === 'ipc' && shot.span <= READ_AHEAD_SECONDS)
          readAhead(shot).catch(() => {});
      });
    },

    move: (at) => {
      share = at;
      refinements = 0;
      drawSoon();
    },

    leave: () => {
      leaveTile();
      cancelAnimationFrame(request);
      request = 0;
      closeHoverScrub();
      clearTimeout(ending);
      ending = setTimeout(() => state.setState({ shot: null }), LINGER_MS);
    },
  };
};
