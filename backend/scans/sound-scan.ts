/*
 * Offers the sound scan to the application as three channels: prepare reels, write a map and read
 * a completed map. They share one folder below the user data, where a signature ties a scan's
 * reels to its map. Writing a completed map also stores a timing layout beside it.
 */
import { join } from 'node:path';
import { isRecord } from '../../common/record.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readCompletedAudioMap } from './audio-map-cache.ts';
import { documentaryTimingLayout } from './documentary-timing.ts';
import { prepareSoundReels } from './sound-reels.ts';

/** Checkpoints of single reels carry the signature of their whole scan. */
const isCompletedMap = (content: string, signature: string): boolean => {
  // Text that is no JSON is merely not completed; the handler still writes it. A checkpoint named
  // "S-part-0" that carries signature "S" fails the comparison.
  try {
    const map: unknown = JSON.parse(content);
    return isRecord(map) && map.signature === signature && Array.isArray(map.files);
  } catch {
    return false;
  }
};

export const soundScanChannels: Feature = ({ folders }) => {
  const root = join(folders.userData, 'audio-scan-v1');
  return {
    'audio-scan-prepare': (_caller, { files }) => prepareSoundReels(root, files ?? []),

    'audio-scan-write-map': async (_caller, { signature: given, content: text }) => {
      const signature = String(given || Date.now()).replace(/[^A-Za-z0-9_-]/g, '');
      const content = text ?? '';
      const path = join(root, `${signature}.audio-map.json`);
      // First: whoever finds a map looks at once for what lies beside it.
      if (isCompletedMap(content, signature)) {
        // A layout that cannot be made costs only a warning, and the map is written all the same.
        try {
          const layout = await documentaryTimingLayout(root, signature);
          atomicWrite(`${path}.documentary-layout.json`, JSON.stringify(layout));
        } catch (error) {
          console.warn('[documentary] timing view unavailable', (error as Error).message);
        }
      }
      atomicWrite(path, content);
      return { ok: true, path, size: Buffer.byteLength(content) };
    },

    'audio-scan-read-map': (_caller, { files, mapPath }) =>
      readCompletedAudioMap(root, files ?? [], mapPath),
  };
};
