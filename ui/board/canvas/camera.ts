import { createStore, type StoreApi } from 'zustand/vanilla';
import { type Camera, FIRST_CAMERA, type FitTask, fittedCamera } from '../model/camera.ts';

/** Where the user looks at the board. Moving it draws nothing anew. */
export interface BoardCamera {
  state: StoreApi<Camera>;
  look(camera: Camera): void;
  /** Shows the whole board as soon as it can be measured. */
  fit(): void;
  /** The board was laid out; `measure` answers null while it is hidden. */
  settle(measure: () => FitTask | null): void;
}

export const createCamera = (): BoardCamera => {
  const state = createStore<Camera>(() => FIRST_CAMERA);
  let isFitWanted = false;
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
    settle: (measure) => {
      const task = isFitWanted ? measure() : null;
      if (task) look(fittedCamera(task));
    },
  };
};
