import { useCallback } from 'react';
import { useBoard } from '../context.ts';

/**
 * Goes onto what keeps its size on the screen while the board is zoomed: its style may divide by
 * `--zoom`. On the plane itself that would style every tile anew with each turn of the wheel.
 */
export const useSteadySize = () => {
  const { camera } = useBoard();
  return useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;
      const show = (zoom: number) => element.style.setProperty('--zoom', String(zoom));
      show(camera.state.getState().zoom);
      return camera.state.subscribe(({ zoom }, before) => {
        if (zoom !== before.zoom) show(zoom);
      });
    },
    [camera],
  );
};
