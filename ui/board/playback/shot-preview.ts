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
import type { ShotPicture } from '../model/shot-picture.ts';

export interface PreviewState {
  /** Null when no shot is under the pointer. */
  shot: ShotPicture | null;
  /** Seconds of the source. */
  time: number;
}

/** Shows the shot under the pointer, frame by frame, on its tile and in the viewer. */
export interface ShotPreview {
  state: StoreApi<PreviewState>;
  /** The viewer's canvas; null when it goes away. */
  attach(canvas: HTMLCanvasElement | null): void;
  enter(shot: ShotPicture, tile: HTMLElement, share: number): void;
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
  /** Moves to the tile under the pointer: hundreds of them would wait for nothing. */
  let canvas: HTMLCanvasElement | null = null;
  let tile: HTMLElement | null = null;
  let session: ScrubSessionInfo | null = null;
  let share = 0;
  let refinements = 0;
  let request = 0;
  let ending: ReturnType<typeof setTimeout> | undefined;

  const timeOf = ({ start, span }: ShotPicture): number => start + share * span;

  const paint = (shot: ShotPicture, frame: ScrubFrame | null): void => {
    if (state.getState().shot !== shot || !tile || isPlaying()) return;
    paintScrubFrame(canvas, frame, session);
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

  const readAhead = async (shot: ShotPicture): Promise<void> => {
    const end = shot.start + shot.span;
    for (let reads = 0; reads < MOST_READS; reads++) {
      const buffered = (await desktopBridge()?.scrubExtend()) ?? -1;
      if (state.getState().shot !== shot || buffered < 0 || buffered >= end) return;
    }
  };

  const leaveTile = (): void => {
    canvas?.remove();
    canvas = null;
    tile = null;
    session = null;
  };

  return {
    state,
    attach: (element) => {
      viewer = element;
    },

    enter: (shot, entered, at) => {
      if (isPlaying()) return;
      clearTimeout(ending);
      leaveTile();
      tile = entered;
      canvas = entered.ownerDocument.createElement('canvas');
      canvas.className = 'vel-boardtilecanvas';
      entered.append(canvas);
      share = at;
      refinements = 0;
      state.setState({ shot, time: timeOf(shot) });
      void openHoverScrub(shot.path, WIDTH, { rotation: shot.rotation }).then((opened) => {
        if (!opened || state.getState().shot !== shot || tile !== entered) return;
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
