/*
 * Loads a compiled video decoder on Apple-silicon Macs and gives null everywhere else, which the
 * poster code takes as its cue to use FFmpeg. The attempt is made once, on import, and its outcome
 * is shared as a constant. The machine is a parameter, so the choice can be exercised on any
 * computer.
 */
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { Bytes, FrameInfo } from '../../common/bridge/media.ts';
import { type Run, run } from '../run.ts';

type Soon<T> = T | Promise<T>;

/** The video decoder that may ship with the application on newer Macs. */
export interface NativeAddon {
  getVersion(): string;
  extractThumbnail(input: string, output: string, options: { width: number }): Soon<unknown>;
  extractThumbnailBatch(
    files: { inputPath: string; outputPath: string }[],
    options: { width: number; concurrency: number },
  ): Soon<{ success: boolean }[]>;
  scrubOpen(filePath: string, width: number): Soon<FrameInfo | null>;
  scrubSeek(seconds: number): Soon<Bytes | null>;
  scrubAdvance(delta: number): Bytes | null;
  scrubExtend?(): Soon<number>;
  scrubClose(): Soon<void>;
  previewStrip(filePath: string, numFrames: number, width: number): Soon<Bytes[] | null>;
  previewFrame(filePath: string, timestamp: number, width: number): Soon<Bytes | null>;
}

interface Machine {
  platform: string;
  arch: string;
  load: (file: string) => unknown;
}

const { platform, arch } = process;
/**
 * An ES module has no `require` of its own, and `import` does not load `.node` files.
 */
const thisMachine: Machine = { platform, arch, load: createRequire(import.meta.url) };

export const loadNativeAddon = (
  { isPackaged, folders }: Run,
  { platform, arch, load }: Machine = thisMachine,
): NativeAddon | null => {
  const folder = isPackaged
    ? join(folders.resources, 'native')
    : join(folders.application, 'native/prebuilds/darwin-arm64');
  const file = join(folder, 'umka_native.node');
  // A file that is absent gives null quietly; only one that exists and fails to load is warned
  // about.
  if (platform !== 'darwin' || arch !== 'arm64' || !existsSync(file)) return null;
  try {
    const addon = load(file) as NativeAddon;
    // Asked inside the `try`, so an addon that loads but cannot tell its version counts as failed
    // too.
    console.log('[native] VideoToolbox addon loaded:', addon.getVersion());
    return addon;
  } catch (error) {
    console.warn(
      '[native] Failed to load addon, falling back to ffmpeg:',
      (error as Error).message,
    );
    return null;
  }
};

export const nativeAddon = loadNativeAddon(run);
