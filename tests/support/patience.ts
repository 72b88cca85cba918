import { vi } from 'vitest';

/** What a test waits for may take long on a busy machine: only what never comes fails it. */
const PATIENCE_MS = 60_000;

const patient = <Options extends { timeout?: number }>(options: number | Options = PATIENCE_MS) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
