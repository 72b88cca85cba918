import { request } from './define.ts';

export const scanChannels = {
  'dup-extract-frames': request<(files: unknown[]) => unknown>().packing((files) => ({ files })),
  'dup-write-sheet': request<(base64: string, index: number) => unknown>().packing(
    (base64, index) => ({ base64, index }),
  ),
  'dup-write-map': request<(content: unknown) => unknown>().packing((content) => ({ content })),
  'audio-scan-prepare': request<(files: unknown[]) => unknown>().packing((files) => ({ files })),
  'audio-scan-write-map': request<(signature: string, content: unknown) => unknown>().packing(
    (signature, content) => ({ signature, content }),
  ),
  'audio-scan-read-map': request<(files: unknown[], mapPath?: string) => unknown>().packing(
    (files, mapPath) => ({ files, mapPath }),
  ),
  'documentary-recorders-prepare': request<(input: unknown) => unknown>(),
};
