/*
 * Sends a heartbeat for each leased upload job every 15 seconds, as long as the account that
 * started it stays signed in. Starting a lease checks the owner, puts it in a shared map and beats
 * at once; the timer then finds it there by job id. A refused token is renewed and tried once
 * more. Failed beats leave the lease running, while a changed account or a refresh without a
 * matching session ends it.
 */
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import { ownerOf } from './auth-refresh.ts';
import { decodeJwtSubject } from './token-owner.ts';

const BEAT_MS = 15_000;
const TIME_LIMIT_MS = 10_000;

export interface LeaseEvent {
  jobId: string;
  event: 'auth_changed' | 'auth_refresh_required' | 'auth_unavailable' | 'failed' | 'recovered';
  status?: number;
  code?: string;
  previousError?: string;
}

interface Lease {
  owner: string;
  busy: boolean;
  lastError: string | null;
  timer: NodeJS.Timeout;
}

export interface UploadLeaseOptions {
  serviceUrl: string;
  readAuth: () => AuthRecord | null;
  refreshAuth: (expectedToken: string) => Promise<AuthRecord | null>;
  report: (event: LeaseEvent) => void;
}

const failureCode = (error: unknown): string => {
  const { name, message } = error as Error;
  // Only messages of this known form reach the log as they are; other errors become one of two
  // fixed codes, so no free text slips in.
  if (/^(auth_refresh|heartbeat)_(http_\d+|invalid_response)$/.test(message)) return message;
  return name === 'TimeoutError' ? 'heartbeat_timeout' : 'heartbeat_network_error';
};

/** Keeps the uploads of cloud jobs open at the service, whatever the page is doing. */
export const createUploadLeasePump = (options: UploadLeaseOptions) => {
  const { serviceUrl, readAuth, refreshAuth } = options;
  const leases = new Map<string, Lease>();

  const report = (event: LeaseEvent): void => {
    try {
      options.report(event);
    } catch {
      // An upload does not end over its log.
    }
  };

  const stop = (jobId: string): void => {
    // An unknown job is harmless: clearing an undefined timer does nothing.
    clearInterval(leases.get(jobId)?.timer);
    leases.delete(jobId);
  };

  const sendHeartbeat = async (jobId: string, session: AuthRecord | null): Promise<number> => {
    const response = await fetch(
      `${serviceUrl}/jobs/${encodeURIComponent(jobId)}/upload-heartbeat`,
      {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          Authorization: `Bearer ${session?.tokens?.access_token}`,
        },
        signal: AbortSignal.timeout(TIME_LIMIT_MS),
      },
    );
    // Only the status matters; cancelling the unread body releases the connection.
    await response.body?.cancel();
    return response.status;
  };

  /** One heartbeat; a stopped or replaced lease falls silent after whatever it waited for. */
  const beatFor = async (jobId: string, lease: Lease, isCurrent: () => boolean): Promise<void> => {
    const session = readAuth();
    if (ownerOf(session) !== lease.owner) {
      report({ jobId, event: 'auth_changed' });
      return stop(jobId);
    }
    let status = await sendHeartbeat(jobId, session);
    // The lease may have been stopped or replaced during the request, so this is asked again after
    // each wait.
    if (!isCurrent()) return;
    if (status === 401) {
      report({ jobId, event: 'auth_refresh_required', status });
      const renewed = await refreshAuth(session?.tokens?.access_token ?? '');
      if (!isCurrent()) return;
      if (ownerOf(renewed) !== lease.owner) {
        report({ jobId, event: 'auth_unavailable' });
        return stop(jobId);
      }
      // There is no third try: a second 401 is thrown below as heartbeat_http_401.
      status = await sendHeartbeat(jobId, renewed);
      if (!isCurrent()) return;
    }
    if (status < 200 || status > 299) throw new Error(`heartbeat_http_${status}`);
    if (lease.lastError) report({ jobId, event: 'recovered', previousError: lease.lastError });
    lease.lastError = null;
  };

  const beat = async (jobId: string): Promise<void> => {
    const lease = leases.get(jobId);
    // One beat at a time for a lease: with a refresh and a retry, a beat can outlast the interval.
    if (!lease || lease.busy) return;
    // Compares the object and not just the id, since a restart puts a new lease under the same
    // job.
    const isCurrent = () => leases.get(jobId) === lease;
    lease.busy = true;
    try {
      await beatFor(jobId, lease, isCurrent);
    } catch (error) {
      const code = failureCode(error);
      // Reports a failure only when its code differs from the last one, so a long outage gives one
      // event.
      if (isCurrent() && code !== lease.lastError) report({ jobId, event: 'failed', code });
      lease.lastError = code;
    } finally {
      lease.busy = false;
    }
  };

  /** False when the job or the token is not one of the signed-in account. */
  const start = ({ jobId, token }: { jobId: string; token: string }): boolean => {
    const owner = decodeJwtSubject(token);
    if (!/^job_[a-zA-Z0-9_-]+$/.test(jobId) || !owner || owner !== ownerOf(readAuth()))
      return false;
    stop(jobId);
    // Unref keeps the timer from holding the process open.
    const timer = setInterval(() => beat(jobId), BEAT_MS).unref();
    // Has to be set before the first beat, which looks the lease up in the map.
    leases.set(jobId, { owner, busy: false, lastError: null, timer });
    void beat(jobId);
    return true;
  };

  const stopAll = (): void => {
    // Works on a copy of the keys, as stop deletes from the map.
    for (const jobId of [...leases.keys()]) stop(jobId);
  };

  return { start, stop, beat, stopAll };
};
