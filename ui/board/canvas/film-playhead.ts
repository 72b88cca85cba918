import type { Board } from '../board.ts';

/** Frames the shot that the monitor plays, until the returned function is called. */
export const followPlayhead = (
  { view, shown, monitor, position }: Pick<Board, 'view' | 'shown' | 'monitor' | 'position'>,
  canvas: HTMLElement,
): (() => void) => {
  let framed: HTMLElement | null = null;
  let request = 0;

  const show = (): void => {
    const name = position.shot()?.name;
    const tile = name && canvas.querySelector(`[data-film-key=${CSS.escape(name)}]`);
    const frame = tile ? tile.querySelector<HTMLElement>('.vel-film-playhead') : null;
    if (framed && framed !== frame) framed.hidden = true;
    if (frame) frame.hidden = false;
    framed = frame;
    cancelAnimationFrame(request);
    if (monitor.playback.getState().playing) request = requestAnimationFrame(show);
  };

  /** After a change of the film or its sections other tiles are there. */
  const showSoon = (): void => {
    cancelAnimationFrame(request);
    request = requestAnimationFrame(show);
  };

  showSoon();
  const stops = [
    monitor.playback.subscribe(show),
    view.subscribe(showSoon),
    shown.subscribe(showSoon),
  ];
  return () => {
    for (const stop of stops) stop();
    cancelAnimationFrame(request);
    if (framed) framed.hidden = true;
  };
};
