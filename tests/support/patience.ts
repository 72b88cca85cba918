import { availableParallelism, loadavg } from 'node:os';

/** What takes longest on a quiet machine takes a part of this: only what never comes fails by time. */
const QUIET_MS = 100_000;

/**
 * How long to wait for anything. While other programs want the processors too, all that is waited for
 * takes so many times as long.
 */
export const patienceMs = (): number =>
  QUIET_MS * Math.max(1, (loadavg()[0] ?? 0) / availableParallelism());
