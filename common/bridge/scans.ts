import type { StoredSoundMap } from '../films/sound-map.ts';
import { progress, request } from './define.ts';
import type { Failure } from './failure.ts';
import type { Bytes } from './media.ts';

/** A map written for upload with a job. */
export interface WrittenMap {
  ok: true;
  path: string;
  size: number;
}

export interface ScanSource {
  name: string;
  path: string;
}

export interface StillsSource extends ScanSource {
  /** Seconds, where they are known: a long source is more of the work. */
  duration?: number;
}

/** What the duplicate scan looks at as one: a short source, or ten seconds of a long one. */
export interface DupScanUnit extends ScanSource {
  /** From 1 over the whole request. */
  id: number;
  /** Of the source as it was looked at. */
  bytes?: number;
  isLong: boolean;
  ts: number;
  /** Seconds. */
  start: number;
  end: number;
  /** When its three stills were taken. */
  timestamps: number[];
}

export type DupScanResult =
  | {
      ok: true;
      layout: 'triplet_9_v1';
      plan: DupScanUnit[];
      /** Each unit's stills in the order of time. */
      thumbs: Record<number, string[]>;
      /** Paths of sources that show no picture; the plan does without them. */
      unreadable: string[];
    }
  | Failure;

export interface StillsProgress {
  /** The request's own. */
  scanId: string;
  /** How much of the footage has its stills, from 0 to 1. */
  share: number;
}

export interface SoundSource extends ScanSource {
  /** The section of the source. */
  tag?: string | null;
}

/** One stretch of a source on a reel, in seconds. */
export interface ReelManifestRow extends ScanSource {
  tag: string;
  fingerprint: string;
  reelStart: number;
  sourceStart: number;
  duration: number;
  /** Of the whole source. */
  sourceDuration: number;
}

/** Where each source really lies on the reels, to the packet: transcribed words are placed by it. */
export interface DocumentaryTimingLayout {
  reels: {
    /** The service's name for the reel's transcript. */
    scanId: string;
    manifest: ReelManifestRow[];
  }[];
}

export interface SoundReel {
  index: number;
  reelPath: string;
  size: number;
  manifest: ReelManifestRow[];
}

interface PreparedSound {
  ok: true;
  signature: string;
  /** Where the finished map belongs, whether or not it is there. */
  mapPath: string;
}

export type SoundReelSet =
  | (PreparedSound & { reels: SoundReel[]; noAudio?: undefined })
  | (PreparedSound & { noAudio: true; reelPath: null; manifest: []; reels?: undefined })
  | Failure;

export const scanChannels = {
  'dup-extract-frames': request<
    (files: StillsSource[], onProgress?: (share: number) => void) => DupScanResult
  >().reporting('dup-extract-progress', (newId, files, onProgress) => {
    const scanId = newId('scan_');
    return {
      send: { files, scanId } as { files: StillsSource[]; scanId?: string },
      hear: (event: StillsProgress) => {
        if (event.scanId === scanId) onProgress?.(event.share);
      },
    };
  }),
  /** The picture in base 64, or its bytes, which cost a page far less. */
  'dup-write-sheet': request<
    (picture: string | Bytes, index: number) => { ok: true; path: string }
  >().packing((picture, index) => ({ base64: picture, index })),
  'dup-write-map': request<(content: string) => WrittenMap>().packing((content) => ({ content })),
  'audio-scan-prepare': request<(files: SoundSource[]) => SoundReelSet>().packing((files) => ({
    files,
  })),
  'audio-scan-write-map': request<(signature: string, content: string) => WrittenMap>().packing(
    (signature, content) => ({ signature, content }),
  ),
  'audio-scan-read-map': request<
    (files: { path: string }[], mapPath?: string) => StoredSoundMap | null
  >().packing((files, mapPath) => ({ files, mapPath })),
};

export const scanEvents = { 'dup-extract-progress': progress<StillsProgress>() };
