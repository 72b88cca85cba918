/*
 * Keeps one record of an upload's state and posts it to the job's heartbeat address, on each call
 * of `send` and every 15 seconds between `start` and `stop`. `note` only merges a change into the
 * record, so it goes out with the next beat or an explicit `send`. Byte counts and the page's own
 * state are not kept here: they are read afresh for each message.
 */
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { probeBps } from '../../service/upload-speed.ts';

/** Tells the service every few seconds what an upload is doing, so that a stuck one is seen. */

export interface UploadTelemetry {
  phase:
    | 'starting'
    | 'preparing_proxies'
    | 'uploading_song'
    | 'uploading_proxy'
    | 'submitting'
    | 'failed'
    | 'aborted';
  last_event:
    | 'job_created'
    | 'proxy_started'
    | 'proxy_completed'
    | 'proxy_failed'
    | 'upload_started'
    | 'upload_completed'
    | 'upload_failed'
    | 'all_uploads_completed'
    | 'upload_aborted';
  current_item: string;
  proxy_done: number;
  proxy_total: number;
  upload_done: number;
  upload_total: number;
  uploaded_bytes: number;
  total_bytes: number;
  last_error: string;
}

export interface TelemetryReporter {
  note(change: Partial<UploadTelemetry>): void;
  /** Resolves when the service has answered, or cannot be reached. */
  send(): Promise<void>;
  start(): void;
  stop(): void;
}

const BEAT_MS = 15_000;
const LONGEST_ITEM = 260;
const LONGEST_ERROR = 500;

const pageState = () => ({
  probe_bps: probeBps(),
  network_online: globalThis.navigator?.onLine ?? null,
  visibility_state: globalThis.document?.visibilityState ?? 'unknown',
  window_focused: globalThis.document?.hasFocus?.() ?? null,
  renderer_uptime_ms: Math.max(0, Math.round(performance.now())),
});

export const createTelemetry = (
  jobId: string,
  totals: Pick<UploadTelemetry, 'proxy_total' | 'upload_total'>,
  bytes: () => Pick<UploadTelemetry, 'uploaded_bytes' | 'total_bytes'>,
): TelemetryReporter => {
  let state: Omit<UploadTelemetry, 'uploaded_bytes' | 'total_bytes'> = {
    phase: 'starting',
    last_event: 'job_created',
    current_item: '',
    proxy_done: 0,
    upload_done: 0,
    last_error: '',
    ...totals,
  };
  let timer: ReturnType<typeof setInterval> | undefined;

  const send = async () => {
    // A report that fails is dropped, so the timer can call `send` without handling a rejection.
    try {
      // The shortened texts must follow the spread of `state`, or the full ones would replace
      // them.
      const body = {
        ...state,
        ...bytes(),
        current_item: state.current_item.slice(0, LONGEST_ITEM),
        last_error: state.last_error.slice(0, LONGEST_ERROR),
        ...pageState(),
      };
      await requestWhileHeard(`/jobs/${jobId}/upload-heartbeat`, { method: 'POST', body });
    } catch {}
  };

  return {
    note: (change) => {
      state = { ...state, ...change };
    },
    send,
    start: () => {
      timer = setInterval(send, BEAT_MS);
    },
    // Harmless before `start`, since clearing an undefined timer does nothing; a message already
    // on its way still goes out.
    stop: () => clearInterval(timer),
  };
};
