import './scrub-preview.css';
import { type RefObject, useEffect, useRef, useState } from 'react';
import {
  closeHoverScrub,
  hoverScrubFrame,
  hoverScrubFrameSync,
  openHoverScrub,
  type ScrubSessionInfo,
} from '../scrub/hover-scrub.ts';
import { paintScrubFrame } from '../scrub/paint-scrub-frame.ts';

const WIDTH = 320;
const HEIGHT = 180;
/** For a clip whose length nobody knows. */
const ASSUMED_SECONDS = 10;
const LEAST_MOVE = 0.001;
/** Frames drawn for one move until the exact one is there. */
const MOST_REFINEMENTS = 240;

interface Props {
  path: string;
  /** Where the pointer is, from the window's left. */
  pointerX: RefObject<number>;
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
  { path, duration, start = 0, length, pointerX }: Props,
): (() => void) => {
  const tile = canvas.parentElement as HTMLElement;
  let session: ScrubSessionInfo | null = null;
  let isInside = true;
  let clientX = pointerX.current;
  let share = -1;
  let refinements = 0;
  let frame = 0;

  const drawSoon = () => {
    frame ||= requestAnimationFrame(draw);
  };
  const refine = () => {
    refinements += 1;
    if (isInside && refinements < MOST_REFINEMENTS) drawSoon();
  };
  const draw = () => {
    frame = 0;
    const { left, width } = tile.getBoundingClientRect();
    const next = Math.min(1, Math.max(0, (clientX - left) / width));
    if (Math.abs(next - share) >= LEAST_MOVE) {
      share = next;
      refinements = 0;
      bar.style.width = `${share * 100}%`;
    }
    if (!session) return;
    const time = start + share * (length ?? (session.duration || duration || ASSUMED_SECONDS));
    const best = hoverScrubFrameSync(time);
    if (best) {
      paintScrubFrame(canvas, best, session);
      if (!best.exact) refine();
      return;
    }
    const asked = share;
    void hoverScrubFrame(time).then((picture) => {
      const isWanted = isInside && asked === share;
      if (isWanted && !paintScrubFrame(canvas, picture, session)) refine();
    });
  };
  const move = (event: PointerEvent) => {
    clientX = event.clientX;
    drawSoon();
  };

  drawSoon();
  tile.addEventListener('pointermove', move);
  void openHoverScrub(path, WIDTH).then((opened) => {
    if (!isInside || !opened) return;
    session = opened;
    drawSoon();
  });
  return () => {
    isInside = false;
    tile.removeEventListener('pointermove', move);
    cancelAnimationFrame(frame);
    closeHoverScrub();
  };
};

/** Whether the pointer is on a tile. What passes under a resting one, as the page scrolls, is not. */
export const usePointer = () => {
  const pointerX = useRef(0);
  const [isOver, setIsOver] = useState(false);
  return {
    pointerX,
    isOver,
    onPointerMove: ({ clientX }: { clientX: number }) => {
      pointerX.current = clientX;
      setIsOver(true);
    },
    onPointerLeave: () => setIsOver(false),
  };
};

export const ScrubPreview = (props: Props) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  const bar = useRef<HTMLElement>(null);
  const { path, duration, start, length, pointerX } = props;
  useEffect(() => {
    if (canvas.current && bar.current)
      return followPointer(canvas.current, bar.current, {
        path,
        duration,
        start,
        length,
        pointerX,
      });
  }, [path, duration, start, length, pointerX]);
  return (
    <>
      <canvas ref={canvas} className="mp-preview" width={WIDTH} height={HEIGHT} />
      <span className="mp-scrub">
        <i ref={bar} />
      </span>
    </>
  );
};
