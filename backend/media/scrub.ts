import type { Application } from '../application.ts';
import type { Handlers } from '../channels.ts';
import { type NativeAddon, nativeAddon } from './native-addon.ts';

/**
 * The native decoder for the pages. It holds one open file for all of them; whoever opens the next
 * takes it over. Without it, or when it fails, pages get the empty answer and decode by themselves.
 */
export const scrubChannels = (
  _app: Application,
  addon: NativeAddon | null = nativeAddon,
): Handlers => {
  const ask = async <T>(
    call: (addon: NativeAddon) => T | Promise<T>,
  ): Promise<Awaited<T> | null> => {
    try {
      return (addon && (await call(addon))) || null;
    } catch {
      return null;
    }
  };
  return {
    'scrub-open': (_caller, { filePath, width }) =>
      ask((decoder) => decoder.scrubOpen(filePath, width || 320)),
    'scrub-seek': (_caller, { seconds }) => ask((decoder) => decoder.scrubSeek(seconds || 0)),
    'scrub-advance': (_caller, { delta }) => ask((decoder) => decoder.scrubAdvance(delta || 1)),
    'scrub-advance-sync': (_caller, delta) => {
      try {
        return addon?.scrubAdvance(delta || 1) ?? null;
      } catch {
        return null;
      }
    },
    'scrub-extend': async () => {
      try {
        return (await addon?.scrubExtend?.()) ?? -1;
      } catch {
        return -1;
      }
    },
    'scrub-close': async () => {
      await ask((decoder) => decoder.scrubClose());
    },
    'preview-strip': (_caller, { filePath, numFrames, width }) =>
      ask((decoder) => decoder.previewStrip(filePath, numFrames || 20, width || 240)),
    'preview-frame': (_caller, { filePath, timestamp, width }) =>
      ask((decoder) => decoder.previewFrame(filePath, timestamp, width || 320)),
  };
};
