import { createStore, type StoreApi } from 'zustand/vanilla';
import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { desktopBridge } from '../../bridge.ts';
import { gradeCanvas } from '../../media/grade-canvas.ts';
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
import { loadShotStill } from './shot-still.ts';

export interface PreviewState {
  /** Null while the viewer shows the film. */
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
  /** Shows the middle of a shot in the viewer. */
  show(shot: ShotPicture): void;
  /** Until it is called with null, the pointer shows no other shot. */
  hold(shot: ShotPicture | null): void;
  /** The viewer returns to the film. */
  end(): void;
  /** Colours were changed: the frame that is shown takes them on. */
  grade(): void;
}

const WIDTH = 640;
/** Between two tiles the viewer does not return to the film. */
const LINGER_MS = 90;
/** So long the last shot stays in the viewer while the next one is opened. */
const STALE_MS = 400;
const MOST_REFINEMENTS = 240;
/** The back-end's decoder reads ahead in short shots. */
const READ_AHEAD_SECONDS = 4;
const MOST_READS = 140;

interface Parts {
  /** A round's film can be seen in the viewer; without one it keeps the last shot. */
  hasRound: () => boolean;
  /** The round plays: no shot is shown over it. */
  isRoundPlaying: () => boolean;
  gradeOf: (shot: ShotPicture) => ColorGrade | null | undefined;
}

const isSame = (one: ShotPicture | null, other: ShotPicture): boolean =>
  one?.path === other.path && one.settingsKey === other.settingsKey;

/** The canvas's pixels are read with every frame that is graded. */
const readable = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d', { willReadFrequently: true });

const copyCanvas = (source: HTMLCanvasElement, target: HTMLCanvasElement): void => {
  const { width, height } = source;
  if (target.width !== width) target.width = width;
  if (target.height !== height) target.height = height;
  readable(target)?.drawImage(source, 0, 0);
};

const NOTHING: PreviewState = { shot: null, time: 0 };

export const createShotPreview = ({ hasRound, isRoundPlaying, gradeOf }: Parts): ShotPreview => {
  const state = createStore<PreviewState>(() => NOTHING);
  let viewer: HTMLCanvasElement | null = null;
  /** Moves to the tile under the pointer: hundreds of them would wait for nothing. */
  let canvas: HTMLCanvasElement | null = null;
  /** The last frame as it was filmed, to be graded as often as its colours change. */
  let filmed: HTMLCanvasElement | null = null;
  /** What this frame is of. */
  let seen = NOTHING;
  let held: ShotPicture | null = null;
  let session: ScrubSessionInfo | null = null;
  let share = 0;
  let refinements = 0;
  let request = 0;
  let ending: ReturnType<typeof setTimeout> | undefined;
  let fading: ReturnType<typeof setTimeout> | undefined;

  const timeOf = ({ start, span }: ShotPicture): number => start + share * span;

  const isFilmed = (shot: ShotPicture): boolean =>
    isSame(seen.shot, shot) && seen.shot?.start === shot.start;

  const grade = (): void => {
    const { shot } = state.getState();
    if (!shot || !isFilmed(shot) || !filmed?.width) return;
    let source = filmed;
    for (const target of [viewer, canvas]) {
      if (!target) continue;
      copyCanvas(source, target);
      if (source === filmed) gradeCanvas(target, gradeOf(shot));
      source = target;
    }
  };

  const paint = (shot: ShotPicture, frame: ScrubFrame | null): void => {
    if (state.getState().shot !== shot || isRoundPlaying()) return;
    if (!filmed) {
      filmed = document.createElement('canvas');
      readable(filmed);
    }
    if (!paintScrubFrame(filmed, frame, session)) return;
    seen = { shot, time: timeOf(shot) };
    grade();
    state.setState(seen);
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

  const close = (): void => {
    clearTimeout(ending);
    canvas?.remove();
    canvas = null;
    session = null;
    cancelAnimationFrame(request);
    request = 0;
  };

  const forget = (): void => {
    filmed = null;
    seen = NOTHING;
    if (viewer) viewer.width = 0;
  };

  /** For what cannot be decoded here, as many cameras' best formats cannot. */
  const showStill = async (shot: ShotPicture): Promise<void> => {
    const still = await loadShotStill(shot).catch(() => null);
    const bitmap = still && (await createImageBitmap(still));
    if (state.getState().shot !== shot) return;
    if (bitmap) paint(shot, { bitmap, rotation: 0 });
    // The frame that is still there belongs to another shot.
    else forget();
  };

  const open = async (shot: ShotPicture, at: number, dwell: boolean): Promise<void> => {
    share = at;
    refinements = 0;
    state.setState({ shot, time: timeOf(shot) });
    clearTimeout(fading);
    fading = setTimeout(() => isFilmed(shot) || forget(), STALE_MS);
    const opened = await openHoverScrub(shot.path, WIDTH, { dwell, rotation: shot.rotation });
    if (state.getState().shot !== shot) return;
    if (!opened) return showStill(shot);
    session = opened;
    drawSoon();
    if (opened.engine === 'ipc' && shot.span <= READ_AHEAD_SECONDS) await readAhead(shot);
  };

  const end = (): void => {
    close();
    closeHoverScrub();
    state.setState({ shot: null });
  };

  return {
    state,
    grade,
    end,
    attach: (element) => {
      viewer = element;
      grade();
    },

    enter: (shot, tile, at) => {
      if (isRoundPlaying() || (held && !isSame(held, shot))) return;
      close();
      canvas = tile.ownerDocument.createElement('canvas');
      canvas.className = 'vel-boardtilecanvas';
      tile.append(canvas);
      open(shot, at, true).catch(() => {});
    },

    move: (at) => {
      if (!canvas) return;
      share = at;
      refinements = 0;
      drawSoon();
    },

    leave: () => {
      if (!canvas) return;
      close();
      closeHoverScrub();
      if (held) return;
      if (hasRound()) ending = setTimeout(end, LINGER_MS);
      else {
        // A shot that was left before it could be seen.
        clearTimeout(fading);
        state.setState(seen);
      }
    },

    show: (shot) => {
      close();
      open(shot, 0.5, false).catch(() => {});
    },

    hold: (shot) => {
      held = shot;
    },
  };
};
