import { createStore, type StoreApi } from 'zustand/vanilla';
import { type Camera, FIRST_CAMERA, type FitTask, fittedCamera } from '../model/camera.ts';

/** Where the user looks at the board. Moving it draws nothing anew. */
export interface BoardCamera {
  state: StoreApi<Camera>;
  look(camera: Camera): void;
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
  let fitted: { camera: Camera; open: FitTask['open'] } | null = null;
  const look = (camera: Camera) => {
    isFitWanted = false;
    state.setState(camera, true);
  };
  return {
    state,
    look,
    fit: () => {
      isFitWanted = true;
    },
    settle: (measure, { resized = false } = {}) => {
      const isKept = !isFitWanted && resized && fitted?.camera === state.getState();
      if (!isFitWanted && !isKept) return;
      const task = measure();
      if (!task) return;
      // Opening a section moved nothing: with it open, a new size moves the row of sections neither.
      const open = isKept && fitted && task.open === 'some' ? fitted.open : task.open;
      fitted = { camera: fittedCamera({ ...task, open }), open };
      look(fitted.camera);
    },
  };
};
