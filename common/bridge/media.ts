import { pushed, request, sync } from './define.ts';

export const mediaChannels = {
  'select-folder': request<(...args: unknown[]) => unknown>(),
  'select-folders': request<(...args: unknown[]) => unknown>(),
  'select-output-folder': request<(...args: unknown[]) => unknown>(),
  'select-file': request<(...args: unknown[]) => unknown>(),
  'select-video-files': request<(...args: unknown[]) => unknown>(),
  'select-audio-files': request<(...args: unknown[]) => unknown>(),
  'select-media': request<(...args: unknown[]) => unknown>(),
  'list-directory': request<(folder: string) => unknown>(),
  'read-file-chunk': request<(filePath: string, offset: number, size: number) => unknown>().packing(
    (filePath, offset, size) => ({ filePath, offset, size }),
  ),
  'stat-file': request<(filePath: string) => unknown>(),
  'get-file-stats': request<(filePath: string) => unknown>(),
  'resolve-media-paths': request<(value: unknown) => unknown>(),
  'check-files-exist': request<(paths: string[]) => unknown>().packing((paths) => ({ paths })),
  'path-to-file-url': request<(filePath: string) => string>(),
  'open-folder': request<(path: string) => unknown>(),
  'open-file': request<(path: string) => unknown>(),
  'reveal-file': request<(path: string) => unknown>(),
  'quick-look': request<(path: string) => unknown>({ rule: 'main' }),
  'read-json-file': request<(path: string) => unknown>(),
  'read-audio-file': request<(path: string) => unknown>(),
  'probe-durations': request<(filePaths: string[]) => unknown>().packing((filePaths) => ({
    filePaths,
  })),
  'validate-video-files': request<(filePaths: string[]) => unknown>().packing((filePaths) => ({
    filePaths,
  })),
  'get-capture-times': request<(paths: string[], options?: unknown) => unknown>(),
  'inspect-ceremony-files': request<(filePaths: string[]) => unknown>().packing((filePaths) => ({
    filePaths,
  })),
  'get-video-duration': request<(filePath: string) => unknown>(),
  'generate-poster': request<
    (filePath: string, clipId: string, at?: number, rotation?: number | null) => unknown
  >().packing((filePath, clipId, at, rotation) => ({ filePath, clipId, at, rotation })),
  'generate-posters-batch': request<(files: unknown[]) => unknown>().packing((files) => ({
    files,
  })),
  'generate-filmstrip': request<
    (filePath: string, clipId: string, duration?: number) => unknown
  >().packing((filePath, clipId, duration) => ({ filePath, clipId, duration })),
  'read-poster-base64': request<(path: string) => unknown>(),
  'scrub-open': request<(filePath: string, width: number) => unknown>().packing(
    (filePath, width) => ({ filePath, width }),
  ),
  'scrub-advance': request<(delta: number) => unknown>().packing((delta) => ({ delta })),
  'scrub-advance-sync': sync<(delta: number) => unknown>(),
  'scrub-seek': request<(seconds: number) => unknown>().packing((seconds) => ({ seconds })),
  'scrub-extend': request<() => unknown>(),
  'scrub-close': request<() => unknown>(),
  'preview-strip': request<
    (filePath: string, numFrames: number, width: number) => unknown
  >().packing((filePath, numFrames, width) => ({ filePath, numFrames, width })),
  'preview-frame': request<
    (filePath: string, timestamp: number, width: number) => unknown
  >().packing((filePath, timestamp, width) => ({ filePath, timestamp, width })),
  'audio-peaks': request<(filePath: string, points: number) => unknown>().packing(
    (filePath, points) => ({ filePath, points }),
  ),
  'audio-waveform': request<(filePath: string, points: number) => unknown>().packing(
    (filePath, points) => ({ filePath, points }),
  ),
  'detect-song-leading-silence': request<(songPath: string) => unknown>(),
};

export const mediaEvents = {
  'filmstrip-ready': pushed<{ clipId: string; meta: unknown }>(),
};
