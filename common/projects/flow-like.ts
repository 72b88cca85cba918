import type { FormerChapter } from '../films/flow.ts';
import type { FootageFile } from '../films/footage.ts';
import type { StoredDupScan } from '../films/footage-scan.ts';
import type { MadeOf } from '../films/made-of.ts';
import type { Section } from '../films/sections.ts';

/** Whatever holds footage: a flow, a chapter's part, a library. */
export interface FlowLike {
  projectId?: string | null;
  files?: FootageFile[] | null;
  /** What its film was made of counts before `files`. */
  made?: Pick<MadeOf, 'files'> | null;
  /** The same of whatever else went up, and of films that earlier versions made. */
  submittedFiles?: FootageFile[] | null;
  sections?: Section[] | null;
  /** Offered from the library before: not offered again once the user removed them. */
  sharedOfferedPaths?: string[] | null;
  dupScan?: StoredDupScan | null;
  formerChapter?: FormerChapter | null;
}
