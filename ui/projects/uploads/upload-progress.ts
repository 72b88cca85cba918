/** What the upload flows tell their screens. */
export interface UploadProgress {
  phase: 'proxy' | 'upload' | 'uploaded' | 'queued';
  /** Files done with. */
  fileIndex: number;
  filesTotal: number;
  pct: number;
  /** Of the footage that is being prepared. */
  processedSeconds?: number;
  totalSeconds?: number;
  uploadedBytes?: number;
  totalBytes?: number;
  bytesPerSecond?: number;
  /** Null while the speed is unknown. */
  etaSec?: number | null;
}

export type OnUploadFlowProgress = (progress: UploadProgress) => void;
