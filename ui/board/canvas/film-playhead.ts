import type { Board } from '../board.ts';

/** Frames the shot that the monitor plays, until the returned function is called. */
export const followPlayhead = (
  { view, monitor, position }: Pick<Board, 'view' | 'monitor' | 'position'>,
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

  const stops = [monitor.playback.subscribe(show), view.subscribe(show)];
  return () => {
    for (const stop of stops) stop();
    cancelAnimationFrame(request);
  };
};
