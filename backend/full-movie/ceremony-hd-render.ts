import type { ChildProcess } from 'node:child_process';
import type { ZazeHdStatus } from '../../common/bridge/full-movie.ts';
import type { Feature } from '../channels.ts';

interface HdRender {
  status: ZazeHdStatus;
  cancelled: boolean;
  encoders: Set<ChildProcess>;
}

/** The one ceremony film that may be rendered here at a time. */
export const hdRender: HdRender = {
  status: { active: false, pct: 0, jobId: null, outPath: null },
  cancelled: false,
  encoders: new Set(),
};

export const ceremonyHdRenderChannels: Feature = () => ({
  'zaze-hd-status': () => ({ ...hdRender.status }),
  'zaze-render-hd-cancel': () => {
    if (hdRender.status.active) {
      hdRender.cancelled = true;
      for (const encoder of hdRender.encoders) encoder.kill('SIGKILL');
    }
    return { ok: true };
  },
});
