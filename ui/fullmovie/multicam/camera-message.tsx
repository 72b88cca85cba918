import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { useMulticam } from './context.ts';

export const FileError = ({ children }: { children: ReactNode }) => (
  <p className="hm-file-error" role="alert">
    {children}
  </p>
);

/** Why files were refused, beside the camera that they were for: above all cameras it is out of sight. */
export const CameraMessage = ({ cameraId }: { cameraId: string | null }) => {
  const { setup } = useMulticam();
  const message = useStore(setup.state, ({ cameraMessage, refusedId }) =>
    refusedId === cameraId ? cameraMessage : '',
  );
  return message && <FileError>{message}</FileError>;
};
