import { availableParallelism, loadavg } from 'node:os';

/** How many times as long everything takes while other programs want the processors too. */
export const crowding = (): number => Math.max(1, (loadavg()[0] ?? 0) / availableParallelism());

/** What takes longest on a quiet machine takes a part of this: only what never comes fails by time. */
const QUIET_MS = Number(process.env.TOVIX_TEST_PATIENCE_MS ?? 100_000);

/** How long to wait for anything. */
export const patienceMs = (): number => QUIET_MS * crowding();
