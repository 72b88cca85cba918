import { progress, request } from './define.ts';
import type { Failure } from './failure.ts';

export interface UploadProgressEvent {
  uploadId: string;
  pct: number;
  sent: number;
  total: number;
}

/** What every layer of an upload names a failure by; pages turn it into a sentence. */
export type UploadErrorCode =
  | 'upload_stalled'
  | 'upload_timeout'
  | 's3_rejected'
  | 'network_offline'
  | 'network_dropped'
  | 'network_error'
  | 'read_error'
  | 'source_unreadable'
  | 'setup_error'
  | 'unknown'
  | 'no_bridge'
  | 'aborted'
  | 'proxy_stalled'
  | 'proxy_failed'
  | 'disk_full'
  | 'files_missing'
  | 'upload_incomplete';

export interface UploadRequest {
  /** Presigned: whoever holds it may put one file there. */
  url: string;
  filePath: string;
  contentType?: string;
}

export type UploadResult = { ok: true } | (Failure & { code: UploadErrorCode });

/** The job and name under which the service already holds a file's bytes. */
export interface UploadReceipt {
  /** Changes with the file, its place and the signed-in owner. */
  key: string;
  jobId?: string;
  filename?: string;
}

export interface UploadReceiptToSave {
  file: string;
  key: string;
  jobId: string;
  filename: string;
}

export interface ProxyRequest {
  filePath: string;
  /** Progress is sent only to callers that give one. */
  proxyId?: string;
  /** The caller's estimate; the file's own duration counts. */
  durationSeconds?: number;
}

export type ProxyResult =
  | { ok: true; proxyPath: string; bytes?: number; cached?: true }
  | (Failure & { code: 'source_unreadable' | 'proxy_stalled' | 'proxy_failed' | 'disk_full' });

export interface RotationReply {
  ok: true;
  /** Degrees by full path and by file name; files without rotation are left out. */
  rotTags: Record<string, number>;
}

export interface FramerateReply {
  ok: true;
  /** 0: unknown. */
  fpsByPath: Record<string, number>;
  inCameraSlowByPath: Record<string, boolean>;
}

export interface ProxyProgressEvent {
  proxyId: string;
  processedSeconds: number;
  durationSeconds: number;
  pct: number;
}

export const uploadChannels = {
  'upload-lease-start': request<(lease: { jobId: string; token: string }) => boolean>({
    rule: 'main',
  }),
  'upload-lease-stop': request<(lease: { jobId: string }) => true>({ rule: 'main' }),
  'upload-receipt-read': request<(filePath: string) => UploadReceipt | null>({
    rule: 'main',
  }),
  'upload-receipt-save': request<(receipt: UploadReceiptToSave) => void>({
    rule: 'main',
  }),
  'upload-to-presigned-url': request<
    (opts: UploadRequest, onProgress?: (progress: UploadProgressEvent) => void) => UploadResult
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
    ) => ProxyResult
  >().reporting('make-proxy-progress', (newId, filePath, onProgress, durationSeconds) => {
    if (typeof onProgress !== 'function') return { send: { filePath } as ProxyRequest };
    const proxyId = newId('proxy_');
    return {
      send: { filePath, proxyId, durationSeconds } as ProxyRequest,
      hear: (event: ProxyProgressEvent) => {
        if (event.proxyId === proxyId) onProgress(event);
      },
    };
  }),
  'probe-rotations': request<(filePaths: string[]) => RotationReply>().packing((filePaths) => ({
    filePaths,
  })),
  'probe-framerates': request<(filePaths: string[]) => FramerateReply>().packing((filePaths) => ({
    filePaths,
  })),
};

export const uploadEvents = {
  'upload-progress': progress<UploadProgressEvent>(),
  'make-proxy-progress': progress<ProxyProgressEvent>(),
};
