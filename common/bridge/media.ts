import type { SourceFile, SourceMark } from '../media/source.ts';
import { pushed, request, sync } from './define.ts';
import type { Failure } from './failure.ts';

export type Bytes = Uint8Array<ArrayBuffer>;

export interface MediaPick {
  files: string[];
  dirs: string[];
}

export interface ListingEntry {
  name: string;
  path: string;
  isDirectory: boolean;
}

export interface FileStamp {
  size: number;
  mtimeMs: number;
}

export interface FileStats {
  size: number;
  exists: boolean;
}

/** A path after looking for its disk under a changed name. */
export interface ResolvedPath {
  path: string;
  /** Where more than its path was told: whether the source itself is there. */
  exists: boolean;
  /** Another file of its name lies there, or lay there when it was pictured last. */
  isOther?: true;
  /** To be noted: the size of a file that is surely the source. */
  bytes?: number;
}

interface AskedPaths {
  paths: string[];
  marks?: (SourceMark | null)[];
}

export type OpenResult = { ok: true } | Failure;

export interface CeremonyFile {
  /** Seconds. */
  duration: number | null;
  /** Milliseconds since the epoch, as the camera stamped it. */
  captureTime: number | null;
}

/** Degrees set by hand; null leaves the file's own rotation in force, which 0 does not. */
export type HandRotation = number | null;

export interface PosterFile {
  filePath: string;
  clipId: string;
  rotation?: HandRotation;
}

export type PosterBatch =
  | { results: { clipId: string; posterPath: string; cached?: true; success?: boolean }[] }
  /** Ask for each poster by itself. */
  | { useFallback: true };

/** A sheet of frames taken at a steady rate, left to right and then top to bottom. */
export interface FilmstripMeta {
  spritePath: string;
  /** Whether or not that poster was made. */
  posterPath: string;
  frameCount: number;
  thumbWidth: number;
  thumbHeight: number;
  spriteWidth: number;
  spriteHeight: number;
  cols: number;
  rows: number;
  /** Of the request that built the sheet. */
  clipId: string;
}

/** What the native decoder tells of the file it opened; its frames are RGBA of this size. */
export interface FrameInfo {
  width: number;
  height: number;
  /** Seconds. */
  duration: number;
}

export interface WaveformData {
  points: number;
  /** Little-endian 32-bit floats from -1 to 1: each point's maximum, then its minimum. */
  data: Bytes;
}

export const mediaChannels = {
  'select-folder': request<() => string | null>(),
  'select-folders': request<() => string[]>({ isUncalled: true }),
  'select-output-folder': request<() => string | null>({ isUncalled: true }),
  'select-file': request<() => string | null>(),
  'select-video-files': request<() => string[]>(),
  'select-audio-files': request<() => string[]>(),
  'select-media': request<() => MediaPick>(),
  'list-directory': request<(folder: string) => ListingEntry[]>(),
  'read-file-chunk': request<
    (filePath: string, offset: number, size: number) => Bytes | null
  >().packing((filePath, offset, size) => ({ filePath, offset, size })),
  'stat-file': request<(filePath: string) => FileStamp | null>(),
  'get-file-stats': request<(filePath: string) => FileStats>(),
  'resolve-media-paths':
    request<(paths: string[], marks?: (SourceMark | null)[]) => ResolvedPath[]>(),
  'check-files-exist': request<
    (paths: string[], marks?: (SourceMark | null)[]) => boolean[]
  >().packing((paths, marks): AskedPaths => ({ paths, marks })),
  /** Whether the files at these paths are the sources that they are marked as; null: nothing tells. */
  'compare-sources': request<(files: SourceFile[]) => (boolean | null)[]>(),
  /** Their user wants these files in place of the sources that they are marked as. */
  'take-new-versions': request<(files: SourceFile[]) => void>(),
  'path-to-file-url': request<(filePath: string) => string>(),
  'open-folder': request<(path: string) => void>(),
  'open-file': request<(path: string) => void>(),
  'reveal-file': request<(path: string) => void>(),
  'quick-look': request<(path: string) => OpenResult>({ rule: 'main' }),
  'read-json-file': request<(path: string) => unknown>(),
  'read-audio-file': request<(path: string) => Bytes | null>(),
  'probe-durations': request<
    (filePaths: string[]) => { ok: true; durationsByPath: Record<string, number> }
  >().packing((filePaths) => ({ filePaths })),
  'validate-video-files': request<
    (filePaths: string[]) => { validPaths: string[]; invalidPaths: string[] }
  >().packing((filePaths) => ({ filePaths })),
  'get-capture-times':
    request<
      (paths: string[], options?: { fallbackToModified?: boolean }) => Record<string, number | null>
    >(),
  'inspect-ceremony-files': request<
    (filePaths: string[]) => { ok: true; files: Record<string, CeremonyFile> }
  >().packing((filePaths) => ({ filePaths })),
  'get-video-duration': request<(filePath: string) => number | null>(),
  'generate-poster': request<
    (
      filePath: string,
      clipId: string,
      at?: number,
      rotation?: HandRotation,
    ) => { posterPath: string } | null
  >().packing((filePath, clipId, at, rotation) => ({ filePath, clipId, at, rotation })),
  'generate-posters-batch': request<(files: PosterFile[]) => PosterBatch>().packing((files) => ({
    files,
  })),
  'generate-filmstrip': request<
    (filePath: string, clipId: string, duration?: number) => FilmstripMeta | null
  >({ isUncalled: true }).packing((filePath, clipId, duration) => ({ filePath, clipId, duration })),
  'read-poster-base64': request<(posterPath: string) => string | null>(),
  'scrub-open': request<(filePath: string, width?: number) => FrameInfo | null>().packing(
    (filePath, width) => ({ filePath, width }),
  ),
  'scrub-advance': request<(delta?: number) => Bytes | null>({ isUncalled: true }).packing(
    (delta) => ({ delta }),
  ),
  'scrub-advance-sync': sync<(delta?: number) => Bytes | null>({ isUncalled: true }),
  'scrub-seek': request<(seconds?: number) => Bytes | null>().packing((seconds) => ({ seconds })),
  'scrub-extend': request<() => number>(),
  'scrub-close': request<() => void>(),
  'preview-strip': request<
    (filePath: string, numFrames?: number, width?: number) => Bytes[] | null
  >({ isUncalled: true }).packing((filePath, numFrames, width) => ({ filePath, numFrames, width })),
  'preview-frame': request<(filePath: string, timestamp: number, width?: number) => Bytes | null>({
    isUncalled: true,
  }).packing((filePath, timestamp, width) => ({ filePath, timestamp, width })),
  'audio-peaks': request<(filePath: string, points?: number) => number[] | null>().packing(
    (filePath, points) => ({ filePath, points }),
  ),
  'audio-waveform': request<(filePath: string, points?: number) => WaveformData | null>().packing(
    (filePath, points) => ({ filePath, points }),
  ),
  'detect-song-leading-silence': request<(songPath: string) => number>(),
};

export const mediaEvents = {
  'filmstrip-ready': pushed<{ clipId: string; meta: FilmstripMeta }>(),
};
