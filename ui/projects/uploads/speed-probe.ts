import { request } from '../../service/request.ts';
import { probeBps, setProbeBps } from '../../service/upload-speed.ts';

const PROBE_BYTES = 10 * 1024 * 1024;
/** The most random bytes that a page gets at once. */
const RANDOM_BYTES = 65_536;
const TIME_LIMIT_MS = 20_000;
/** A shorter upload says nothing about the connection. */
const SHORTEST_SECONDS = 0.2;

const randomBytes = (): Uint8Array<ArrayBuffer> => {
  const bytes = new Uint8Array(PROBE_BYTES);
  for (let at = 0; at < bytes.length; at += RANDOM_BYTES)
    crypto.getRandomValues(bytes.subarray(at, at + RANDOM_BYTES));
  return bytes;
};

/** Sends a few megabytes to learn the connection's speed in bytes per second; never fails. */
export const measureUploadSpeed = async (): Promise<number> => {
  try {
    const { url } = await request<{ url: string }>('/jobs/speed-probe', { method: 'POST' });
    const body = randomBytes();
    const started = performance.now();
    const response = await fetch(url, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/octet-stream' },
      body,
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    const seconds = (performance.now() - started) / 1000;
    if (!response.ok) setProbeBps(0);
    else if (seconds > SHORTEST_SECONDS) setProbeBps(Math.round(PROBE_BYTES / seconds));
  } catch {
    setProbeBps(0);
  }
  return probeBps();
};
