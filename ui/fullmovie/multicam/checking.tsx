import { useStore } from 'zustand';
import { Spinner } from '../../kit/controls.tsx';
import { useMulticam } from './context.ts';

/** Whether files are looked at that were chosen for this camera; null: for the recorder. */
export const useIsChecked = (cameraId: string | null): boolean =>
  useStore(useMulticam().setup.state, ({ checkedIds }) => checkedIds.includes(cameraId));

/** Stands where the files will be told of, so that nothing moves. */
export const Checking = () => (
  <span className="hm-checking" role="status">
    <Spinner /> Checking your files
  </span>
);
