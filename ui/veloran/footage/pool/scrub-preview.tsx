/*
 * Shows the frame of a clip that belongs to the pointer's place across the tile, with a bar for
 * the same place. The component only draws the elements; an effect attaches followPointer, which
 * opens a scrub session, turns moves into times and paints at most once per animation frame. Its
 * cleanup ends all of this.
 */
import { useEffect, useRef } from 'react';
import {
  closeHoverScrub,
  hoverScrubFrame,
  hoverScrubFrameSync,
  openHoverScrub,
  type ScrubSessionInfo,
} from '../../../media/scrub/hover-scrub.ts';
import { paintScrubFrame } from '../../../media/scrub/paint-scrub-frame.ts';

const WIDTH = 320;
const HEIGHT = 180;
/** For a clip whose length nobody knows. */
const ASSUMED_SECONDS = 10;
const LEAST_MOVE = 0.001;
/** Frames drawn for one move until the exact one is there. */
const MOST_REFINEMENTS = 240;

interface Props {
  path: string;
  /** Seconds; 0 while unknown. */
  duration: number;
  /** The part of the clip that the tile stands for; without it the whole. */
  start?: number;
  length?: number;
}

/** Shows the frame under the pointer, as long as it is drawn; the pointer is above its parent. */
const followPointer = (
  canvas: HTMLCanvasElement,
  bar: HTMLElement,
  { path, duration, start = 0, length }: Props,
): (() => void) => {
  // The component returns a fragment, so this is the element its user put around it.
  const tile = canvas.parentElement as HTMLElement;
  let session: ScrubSessionInfo | null = null;
  let isInside = true;
  // Below 0 until the pointer has moved, which the opening of the session checks.
  let share = -1;
  let refinements = 0;
  let frame = 0;

  const paint = (picture: Parameters<typeof paintScrubFrame>[1]) =>
    isInside && paintScrubFrame(canvas, picture, session);

  const draw = () => {
    frame = 0;
    const whole = session?.duration || duration || ASSUMED_SECONDS;
    // With start 20, length 10 and share 0.25 this is 22.5 seconds.
    const time = start + share * (length ?? whole);
    const best = hoverScrubFrameSync(time);
    if (!best) {
      void hoverScrubFrame(time).then(paint);
      return;
    }
    paint(best);
    // An inexact frame is painted at once and drawn again until the exact one is there or the
    // count is used up; a new move starts the count anew.
    if (!best.exact && ++refinements < MOST_REFINEMENTS) drawSoon();
  };
  const drawSoon = () => {
    // Keeps one request waiting at most; draw sets frame back to 0 so the next can be made.
    frame ||= requestAnimationFrame(draw);
  };

  const move = ({ clientX }: PointerEvent) => {
    const { left, width } = tile.getBoundingClientRect();
    // Kept between 0 and 1: with left 100 and width 200, an x of 150 gives 0.25.
    const next = Math.min(1, Math.max(0, (clientX - left) / width));
    bar.style.width = `${next * 100}%`;
    if (Math.abs(next - share) < LEAST_MOVE) return;
    share = next;
    refinements = 0;
    // Before the session is open only the share is kept, and the opening draws it.
    if (session) drawSoon();
  };

  tile.addEventListener('pointermove', move);
  void openHoverScrub(path, WIDTH).then(async (opened) => {
    // The tile may be gone by the time the session opens.
    if (!isInside || !opened) return;
    session = opened;
    if (share < 0) paint(await hoverScrubFrame(start));
    else drawSoon();
  });
  return () => {
    // Stops pictures that arrive late from being painted.
    isInside = false;
    tile.removeEventListener('pointermove', move);
    cancelAnimationFrame(frame);
    closeHoverScrub();
  };
};

export const ScrubPreview = (props: Props) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  const bar = useRef<HTMLElement>(null);
  const { path, duration, start, length } = props;
  useEffect(() => {
    if (canvas.current && bar.current)
      return followPointer(canvas.current, bar.current, { path, duration, start, length });
  }, [path, duration, start, length]);
  return (
    <>
      <canvas ref={canvas} className="mp-preview" width={WIDTH} height={HEIGHT} />
      <span className="mp-scrub">
        <i ref={bar} />
      </span>
    </>
  );
};
