import type { Bytes, FrameInfo } from '../../../common/bridge/media.ts';
import { desktopBridge } from '../../bridge.ts';
import { pause } from '../../shared/pause.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { isReplaced } from '../replaced-files.ts';
import { hasVideoDecoder } from './decoder.ts';
import {
  bestCachedFrame,
  closeIndexedScrub,
  indexedScrubFrame,
  openIndexedScrub,
} from './indexed-scrub.ts';

const NATIVE_SCRUB_DWELL_MS = 110;

// Earlier versions let the engine be chosen.
safeLocalStorage?.removeItem('scrubEngineV2');

/** "v2" decodes in the page, "ipc" asks the back-end's decoder for raw frames. */
export type ScrubSessionInfo =
  | (FrameInfo & { engine: 'v2'; rotation: number })
  | (FrameInfo & { engine: 'ipc'; rotationOverride: number });

export interface BitmapFrame {
  bitmap: ImageBitmap | null;
  rotation: number;
}

/** A frame decoded in the page, or the RGBA pixels of the back-end's decoder. */
export type ScrubFrame = BitmapFrame | Bytes;

export interface ScrubOptions {
  /** Wait whether the pointer stays before the back-end's decoder is opened. */
  dwell?: boolean;
  /** Degrees in place of the file's own. */
  rotation?: number | null;
}

let engine: ScrubSessionInfo['engine'] | null = null;
let rotation = 0;
/** Raised by each opening and closing: late answers to older ones are dropped. */
let generation = 0;
let nativeCalls: Promise<unknown> = Promise.resolve();

/** The back-end has one decoder, so its calls run one after another; a failed one gives null. */
const callNative = <Result>(call: () => Promise<Result | null>): Promise<Result | null> => {
  const result = nativeCalls.then(call).catch(() => null);
  nativeCalls = result;
  return result;
};

/** Opens the one preview of the page; null when it failed or was overtaken. */
export const openHoverScrub = async (
  path: string,
  width: number,
  { dwell = true, rotation: wantedRotation = null }: ScrubOptions = {},
): Promise<ScrubSessionInfo | null> => {
  const opening = ++generation;
  const overtaken = () => opening !== generation;
  engine = null;
  if (isReplaced(path)) return null;
  const bridge = desktopBridge();

  if (hasVideoDecoder() && bridge?.readFileChunk) {
    const info = await openIndexedScrub(path).catch(() => null);
    if (overtaken()) return null;
    if (info) {
      engine = 'v2';
      rotation = wantedRotation === null ? info.rotation : Number(wantedRotation) || 0;
      return { ...info, engine };
    }
  }

  if (dwell) await pause(NATIVE_SCRUB_DWELL_MS);
  return callNative(async () => {
    if (overtaken() || !bridge?.scrubOpen) return null;
    const info = await bridge.scrubOpen(path, width);
    if (overtaken() || !info) return null;
    engine = 'ipc';
    rotation = Number(wantedRotation) || 0;
    return { ...info, engine, rotationOverride: rotation };
  });
};

/** The frame at a time, as soon as it can be had. */
export const hoverScrubFrame = async (seconds: number): Promise<ScrubFrame | null> => {
  const asked = generation;
  const turn = rotation;
  if (engine === 'v2') {
    const bitmap = await indexedScrubFrame(seconds);
    return bitmap && asked === generation ? { bitmap, rotation: turn } : null;
  }
  if (engine !== 'ipc') return null;
  return callNative(async () => {
    if (asked !== generation) return null;
    const frame = await desktopBridge()?.scrubSeek(seconds);
    return frame && asked === generation ? frame : null;
  });
};

/** The best frame that is there now; null when only `hoverScrubFrame` can answer. */
export const hoverScrubFrameSync = (seconds: number): (BitmapFrame & { exact: boolean }) | null => {
  const best = engine === 'v2' ? bestCachedFrame(seconds) : null;
  return best && { ...best, rotation };
};

export const closeHoverScrub = (): void => {
  generation++;
  engine = null;
  closeIndexedScrub();
  void callNative(async () => desktopBridge()?.scrubClose());
};
