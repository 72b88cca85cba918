import { desktopBridge } from '../../bridge.ts';
import { request } from '../../service/request.ts';
import { getAccessToken } from '../../service/session.ts';

const BEAT_MS = 15_000;

const ignore = (): void => {};

/** Tells the service that a job's files are still on their way, until the returned function runs. */
export const startUploadLease = (jobId: string): (() => void) => {
  const bridge = desktopBridge();
  const token = getAccessToken();
  if (bridge && token) {
    bridge.uploadLeaseStart({ jobId, token }).catch(ignore);
    return () => {
      bridge.uploadLeaseStop({ jobId }).catch(ignore);
    };
  }
  const beat = () => {
    request(`/jobs/${jobId}/upload-heartbeat`, { method: 'POST' }).catch(ignore);
  };
  beat();
  const timer = setInterval(beat, BEAT_MS);
  return () => clearInterval(timer);
};
