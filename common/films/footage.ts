/** A file of the day's footage, as every product keeps it. */
export interface FootageFile {
  /** The entry's identity. */
  path: string;
  name: string;
  /** Seconds. */
  duration?: number;
  /** Its size when it came into the project: by that and its length the file is known. */
  bytes?: number;
  size?: number;
  /** Milliseconds since the epoch. */
  lastModified?: number;
  /** Where the file was before it was found elsewhere, and when that was: the wedding's other films follow. */
  earlierPaths?: string[];
  movedAt?: number;
  /** The section the file belongs to. */
  tag?: string | null;
  /** The user, or a submission, decided on the tag, perhaps to have none. */
  tagTouched?: boolean;
  /** The tag that another film gave the file; while it stays, nobody has decided on it here. */
  rememberedTag?: string;
  taggedAt?: number;
  submittedAt?: number;
  /** Where the marked moments of a long clip start. */
  moments?: number[];
  /** The tag in the flow that the file was copied from, or that a retagged clip had before. */
  sourceTag?: string | null;
  /** The file's unique name in the cloud job. */
  cloudName?: string;
  /** The tag was proposed by the footage scan. */
  qualityReviewKey?: boolean | string;
  qualityOriginalTag?: string | null;
  qualityOriginalSourceTag?: string | null;
  /** Degrees; null leaves the file's own rotation in force. */
  rotation?: number | null;
  cameraId?: string;
  cameraName?: string;
  /** Rebuilt from a saved round; the file itself is not there. */
  sourceUnavailable?: boolean;
}
