import { afterEach, expect, vi } from 'vitest';
import { patienceMs } from './patience.ts';

declare global {
  /** Workers that take one file after another are made patient once. */
  var isPatient: boolean | undefined;
  /** What each application that a test drives shows and says. */
  var applications: Set<() => Promise<string>> | undefined;
}

// A file that shares its worker has modules of its own all the same.
vi.resetModules();
vi.setConfig({ testTimeout: 5 * patienceMs(), hookTimeout: 5 * patienceMs() });

// Where nobody looks on, a failure is often told by the window alone.
afterEach(async ({ task }) => {
  if (task.result?.state !== 'fail') return;
  for (const tell of globalThis.applications ?? []) console.log(await tell());
});

if (!globalThis.isPatient) {
  globalThis.isPatient = true;
  const patient = <Options extends object>(options: number | Options | undefined) =>
    typeof options === 'number' ? options : { timeout: patienceMs(), ...options };
  const { waitFor, waitUntil } = vi;
  vi.waitFor = (callback, options) => waitFor(callback, patient(options));
  vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
  const { poll } = expect;
  expect.poll = (callback, options) => poll(callback, { timeout: patienceMs(), ...options });
}
