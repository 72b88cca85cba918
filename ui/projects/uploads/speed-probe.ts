import { request } from '../../service/request.ts';
import { probeBps, setProbeBps } from '../../service/upload-speed.ts';

/** The most random bytes that a page gets at once; no network packs what repeats so far apart. */
const PART_BYTES = 65_536;
const PARTS = 160;
const TIME_LIMIT_MS = 20_000;
/** A shorter upload says nothing about the connection. */
const SHORTEST_SECONDS = 0.2;

/** A blob of blobs refers to their bytes: ten megabytes of its own would hold up the page. */
const randomBlob = (): Blob => {
  const part = new Blob([crypto.getRandomValues(new Uint8Array(PART_BYTES))]);
  return new Blob(Array<Blob>(PARTS).fill(part));
};

/** Sends a few megabytes to learn the connection's speed in bytes per second; never fails. */
export const measureUploadSpeed = async (): Promise<number> => {
  try {
    const { url } = await request<{ url: string }>('/jobs/speed-probe', { method: 'POST' });
    const body = randomBlob();
    const started = performance.now();
    const response = await fetch(url, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/octet-stream' },
      body,
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    const seconds = (performance.now() - started) / 1000;
    if (!response.ok) setProbeBps(0);
    else if (seconds > SHORTEST_SECONDS) setProbeBps(Math.round(body.size / seconds));
  } catch {
    setProbeBps(0);
  }
  return probeBps();
};
