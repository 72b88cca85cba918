import { progress, request } from './define.ts';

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

export interface Failure {
  ok: false;
  error: string;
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

export interface CloudVideo {
  jobId: string;
  url: string;
  filename?: string;
}

export interface CloudFile {
  /** The name that the file has in its job. */
  filename: string;
  url: string;
  /** 0 or absent: unknown. */
  size?: number;
}

/** What a project restored from a classic highlight job takes over from the job's settings. */
export interface RestoredSettings {
  songTrimStart?: number;
  songTrimEnd?: number | null;
  song2TrimStart?: number;
  song2TrimEnd?: number | null;
  song1StartTime?: number;
  song2StartTime?: number;
  crossfadeDuration?: number;
  song1FadeIn?: number;
  song1FadeOut?: number;
  song2FadeIn?: number;
  song2FadeOut?: number;
  sectionOrder?: string[];
  sectionMeta?: Record<string, unknown>;
}

export interface CloudRestore {
  jobId: string;
  name?: string;
  downloadUrls: CloudFile[];
  settings?: RestoredSettings & {
    songFilename?: string | null;
    song2Filename?: string | null;
    /** Names of the job's files by section. */
    sectionClips?: Record<string, string[]>;
  };
}

export interface RestoredProject extends Required<RestoredSettings> {
  /** Absent when the project could not be saved. */
  id?: string;
  ownerId: string;
  name: string;
  savedAt: number;
  outputPath: null;
  cloudJobId: string;
  mpClips: { name: string; path: string; size: number }[];
  mpSections: Record<string, string[]>;
  songPath: string | null;
  song1Enabled: boolean;
  song1Duration: null;
  song2Path: string | null;
  song2Enabled: boolean;
  song2Duration: null;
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
  'cloud-watch-video': request<
    (opts: CloudVideo, onProgress?: (pct: number) => void) => { ok: true; path: string } | Failure
  >().reporting('cloud-watch-progress', (_newId, opts, onProgress) => ({
    send: opts,
    hear: (event: { jobId: string; pct: number }) => {
      if (event.jobId === opts?.jobId && typeof event.pct === 'number') onProgress?.(event.pct);
    },
  })),
  'cloud-restore-project': request<
    (
      opts: CloudRestore,
      onProgress?: (progress: RestoreProgressEvent) => void,
    ) => { ok: true; project: RestoredProject } | Failure
  >({ rule: 'main', guardsItself: true }).reporting(
    'cloud-restore-progress',
    (_newId, opts, onProgress) => ({
      send: opts,
      hear: (event: RestoreProgressEvent) => {
        if (event.jobId === opts?.jobId) onProgress?.(event);
      },
    }),
  ),
  'download-url-to-file':
    request<
      (opts: {
        url: string;
        suggestedName?: string;
      }) => { ok: true; path: string } | { ok: false; cancelled: true } | Failure
    >(),
  'open-external': request<(url: string) => { ok: true } | Failure>(),
  'fetch-json': request<(url: string) => { ok: true; data: unknown } | Failure>(),
};

export const uploadEvents = {
  'upload-progress': progress<UploadProgressEvent>(),
  'make-proxy-progress': progress<ProxyProgressEvent>(),
  'cloud-watch-progress': progress<{ jobId: string; pct: number }>(),
  'cloud-restore-progress': progress<RestoreProgressEvent>(),
  'download-progress': progress<{ pct: number }>(),
};
