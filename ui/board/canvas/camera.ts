import { createStore, type StoreApi } from 'zustand/vanilla';
import { type Camera, FIRST_CAMERA, type FitTask, fittedCamera } from '../model/camera.ts';

/** Where the user looks at the board. Moving it draws nothing anew. */
export interface BoardCamera {
  state: StoreApi<Camera>;
  look(camera: Camera): void;
  /** Where the user has moved it to; null for a board that is fitted, in whatever window. */
  chosen(): Camera | null;
  /** Shows the whole board as soon as it can be measured. */
  fit(): void;
  /**
   * The board was laid out, or has another size; `measure` answers null while it is hidden. A view
   * that nobody moved since it was fitted fits the new size as well.
   */
  settle(measure: () => FitTask | null, options?: { resized?: boolean }): void;
}

export const createCamera = (): BoardCamera => {
  const state = createStore<Camera>(() => FIRST_CAMERA);
  let isFitWanted = false;
  let fitted: Camera | null = null;
  const look = (camera: Camera) => {
    isFitWanted = false;
    state.setState(camera, true);
  };
  return {
    state,
    look,
    chosen: () => (isFitWanted || fitted === state.getState() ? null : state.getState()),
    fit: () => {
      isFitWanted = true;
    },
    settle: (measure, { resized = false } = {}) => {
      const isKept = !isFitWanted && resized && fitted === state.getState();
      if (!isFitWanted && !isKept) return;
      const task = measure();
      if (!task) return;
      fitted = fittedCamera(task);
      look(fitted);
    },
  };
};
