import { useRef } from 'react';

/** What a slider does from its press to its release is taken back in one step. */
export const useSliderGesture = () => {
  const gesture = useRef<object | null>(null);
  const end = () => {
    gesture.current = null;
  };
  return {
    gesture,
    handlers: {
      onPointerDown: () => {
        gesture.current = {};
      },
      onPointerUp: end,
      onPointerCancel: end,
    },
  };
};
