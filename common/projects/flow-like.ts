import type { FootageFile } from '../films/footage.ts';
import type { StoredDupScan } from '../films/footage-scan.ts';
import type { Section } from '../films/sections.ts';

/** Whatever holds footage: a flow, a chapter's part, a library. */
export interface FlowLike {
  projectId?: string | null;
  files?: FootageFile[] | null;
  /** The list as a cloud job got it; it counts before `files`. */
  submittedFiles?: FootageFile[] | null;
  sections?: Section[] | null;
  /** Offered from the library before: not offered again once the user removed them. */
  sharedOfferedPaths?: string[] | null;
  dupScan?: StoredDupScan | null;
}
