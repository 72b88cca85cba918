/** What the scan of the footage found, as a flow keeps it. */

/** What the scan looks at as one: a short clip, or a range of a long one. */
export interface ScanUnit {
  /** From 1 in the order of the scan; says nothing in any other scan. */
  id: number;
  name: string;
  /** Older stored plans do without it. */
  path?: string;
  /** Of its file as it was looked at; older stored plans do not tell. */
  bytes?: number;
  /** The source is long, and has several ranges. */
  isLong: boolean;
  ts: number;
  start: number;
  end: number;
}

export interface GroupedMoment {
  file: string;
  /** Absent for a short clip. */
  start?: number;
}

export interface ReviewUnit {
  id: number;
  /** The file's name, or its path where several files share the name. */
  file: string;
  start: number;
  end: number;
  whole_file: boolean;
  /** Usable moments, 0 to 2. */
  potential: number;
  section: string;
  recommend: boolean;
}

export interface QualityReview {
  version: number;
  /** Ids of units that show the same moment. */
  groups: number[][];
  units: ReviewUnit[];
}

export interface DupScanSession {
  status: 'idle' | 'preparing' | 'waiting' | 'done' | 'failed' | 'disabled';
  /** The footage it was started for. */
  signature?: string;
  scanIds?: string[];
  plan?: ScanUnit[];
  fileGroups?: string[][];
  momentGroups?: GroupedMoment[][];
  qualityReview?: QualityReview | null;
  /** Milliseconds since the epoch. */
  startedAt?: number;
  completedAt?: number | null;
  /** Automatic retries spent. */
  autoRetries?: number;
  reason?: 'interrupted' | 'disabled' | 'start_failed' | 'timeout' | 'scan_failed' | null;
  detail?: string | null;
  scanProjectId?: string;
}

/** Earlier versions stored one scan, or a list under the name of one. */
export type StoredDupScan = Partial<DupScanSession> & { scanId?: string | string[] | null };

/** What was missing when the user first saw it; from then on files count one by one. */
export interface FootageCheckRecord {
  version: 1;
  key: string;
  sections: Record<string, { missing: number; paths: string[] }>;
}

/** A moment that the last rendered film really used. */
export interface RoundEvidence {
  /** Tells the renders apart. */
  renderId: string;
  path: string;
  section: string;
  /** Seconds of the source. */
  start: number;
  end: number;
  /** The source as it was then; 0 when unknown. */
  duration: number;
  size: number;
  lastModified: number;
}

/** What a cloud job is told of the footage that was checked before it. */
export interface FirstScanAudit {
  schema: 'tovix_first_scan_gate_v1';
  qualityVersion: number;
  scanIds: string[];
  completedAt: number | null;
  sourceCount: number;
  sections: { id: string; required: number; available: number }[];
  duplicateFileGroups: number;
  duplicateMomentGroups: number;
}
