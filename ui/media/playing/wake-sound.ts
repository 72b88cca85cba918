import { pause } from '../../shared/pause.ts';

/** A device that does not answer must not keep the songs back. */
const LONGEST_MS = 2000;

/**
 * A browser starts its sound system with the first context, and the page stands still until it runs.
 * Asked for its devices, the browser starts it beside the page.
 */
export const wakeSound = async (): Promise<void> => {
  const devices = globalThis.navigator?.mediaDevices?.enumerateDevices().catch(() => {});
  if (devices) await Promise.race([devices, pause(LONGEST_MS)]);
};
