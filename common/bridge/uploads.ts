import { progress, request } from './define.ts';

export interface UploadProgressEvent {
  uploadId: string;
  pct: number;
  sent: number;
  total: number;
}

export interface ProxyProgressEvent {
  proxyId: string;
  processedSeconds: number;
  durationSeconds: number;
  pct: number;
}

export interface RestoreProgressEvent {
  jobId: string;
  fileIndex: number;
  filesTotal: number;
  pct: number;
  name: string;
}

export const uploadChannels = {
  'upload-lease-start': request<(lease: unknown) => unknown>({ rule: 'main' }),
  'upload-lease-stop': request<(lease: unknown) => unknown>({ rule: 'main' }),
  'upload-receipt-read': request<(query: unknown) => unknown>({
    rule: 'main',
  }),
  'upload-receipt-save': request<(receipt: unknown) => unknown>({
    rule: 'main',
  }),
  'upload-to-presigned-url': request<
    (opts: Record<string, unknown>, onProgress?: (progress: UploadProgressEvent) => void) => unknown
  >().reporting('upload-progress', (newId, opts, onProgress) => {
    const uploadId = newId('up_');
    return {
      send: { ...opts, uploadId },
      hear: (event: UploadProgressEvent) => {
        if (event.uploadId === uploadId && typeof event.pct === 'number') onProgress?.(event);
      },
    };
  }),
  'make-proxy': request<
    (
      filePath: string,
      onProgress?: (progress: ProxyProgressEvent) => void,
      durationSeconds?: number,
    ) => unknown
  >().reporting('make-proxy-progress', (newId, filePath, onProgress, durationSeconds) => {
    if (typeof onProgress !== 'function') return { send: { filePath } };
    const proxyId = newId('proxy_');
    return {
      send: { filePath, proxyId, durationSeconds },
      hear: (event: ProxyProgressEvent) => {
        if (event.proxyId === proxyId) onProgress(event);
      },
    };
  }),
  'probe-rotations': request<(filePaths: string[]) => unknown>().packing((filePaths) => ({
    filePaths,
  })),
  'probe-framerates': request<(filePaths: string[]) => unknown>().packing((filePaths) => ({
    filePaths,
  })),
  'cloud-watch-video': request<
    (
      opts: { jobId: string } & Record<string, unknown>,
      onProgress?: (pct: number) => void,
    ) => unknown
  >().reporting('cloud-watch-progress', (_newId, opts, onProgress) => ({
    send: opts,
    hear: (event: { jobId: string; pct: number }) => {
      if (event.jobId === opts?.jobId && typeof event.pct === 'number') onProgress?.(event.pct);
    },
  })),
  'cloud-restore-project': request<
    (
      opts: { jobId: string } & Record<string, unknown>,
      onProgress?: (progress: RestoreProgressEvent) => void,
    ) => unknown
  >({ rule: 'main', guardsItself: true }).reporting(
    'cloud-restore-progress',
    (_newId, opts, onProgress) => ({
      send: opts,
      hear: (event: RestoreProgressEvent) => {
        if (event.jobId === opts?.jobId) onProgress?.(event);
      },
    }),
  ),
  'download-url-to-file': request<(opts: unknown) => unknown>(),
  'open-external': request<(url: string) => unknown>(),
  'fetch-json': request<(url: string) => unknown>(),
};

export const uploadEvents = {
  'upload-progress': progress<UploadProgressEvent>(),
  'make-proxy-progress': progress<ProxyProgressEvent>(),
  'cloud-watch-progress': progress<{ jobId: string; pct: number }>(),
  'cloud-restore-progress': progress<RestoreProgressEvent>(),
  'download-progress': progress<{ pct: number }>(),
};
