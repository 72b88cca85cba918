import { request } from './define.ts';

/** A map written for upload with a job. */
export interface WrittenMap {
  ok: true;
  path: string;
  size: number;
}

export const scanChannels = {
  'dup-extract-frames': request<(files: unknown[]) => unknown>().packing((files) => ({ files })),
  'dup-write-sheet': request<(base64: string, index: number) => unknown>().packing(
    (base64, index) => ({ base64, index }),
  ),
  'dup-write-map': request<(content: string) => WrittenMap>().packing((content) => ({ content })),
  'audio-scan-prepare': request<(files: unknown[]) => unknown>().packing((files) => ({ files })),
  'audio-scan-write-map': request<(signature: string, content: string) => WrittenMap>().packing(
    (signature, content) => ({ signature, content }),
  ),
  'audio-scan-read-map': request<(files: unknown[], mapPath?: string) => unknown>().packing(
    (files, mapPath) => ({ files, mapPath }),
  ),
  'documentary-recorders-prepare': request<(input: unknown) => unknown>(),
};
