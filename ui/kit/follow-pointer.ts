export interface PointerDrag {
  /** Hears every movement, the last one included: it only notes them. */
  move: (event: PointerEvent) => void;
  /** Shows what was noted, once a frame at most. */
  draw?: () => void;
  drop: (event: PointerEvent) => void;
  /** The pointer was taken away, or the drag was given up. */
  cancel?: () => void;
}

/** What a press tells, from React or from the page itself. */
type Press = Pick<PointerEvent, 'pointerId' | 'currentTarget'>;

/** Follows a pressed pointer wherever it goes until it is released. The answer gives the drag up. */
export const followPointer = (
  { pointerId, currentTarget }: Press,
  { move, draw, drop, cancel }: PointerDrag,
): (() => void) => {
  const element = currentTarget as HTMLElement;
  const listening = new AbortController();
  const { signal } = listening;
  let frame = 0;

  const end = () => {
    listening.abort();
    cancelAnimationFrame(frame);
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
  };
  const giveUp = () => {
    if (signal.aborted) return;
    end();
    cancel?.();
  };
  const listen = (
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    act: (event: PointerEvent) => void,
  ) =>
    element.addEventListener(type, (event) => event.pointerId === pointerId && act(event), {
      signal,
    });

  element.setPointerCapture(pointerId);
  listen('pointermove', (event) => {
    move(event);
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      draw?.();
    });
  });
  listen('pointerup', (event) => {
    move(event);
    end();
    drop(event);
  });
  listen('pointercancel', giveUp);
  // An element that is taken out of the page meanwhile hears nothing any more.
  element.ownerDocument.addEventListener(
    'lostpointercapture',
    () => {
      if (!element.hasPointerCapture(pointerId)) giveUp();
    },
    { signal },
  );
  return giveUp;
};
