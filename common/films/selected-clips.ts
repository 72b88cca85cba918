/** One cut of a finished film; the cuts lie end to end in the order of their list. */
export interface SelectedClipRow {
  /** The name under which the clip went up, or its path. */
  file: string;
  /** Seconds into the source. */
  start_in_file?: number;
  /** Seconds of the film. */
  duration?: number;
  /** Seconds of the source. */
  duration_source?: number;
  speed?: number;
  section_idx?: number;
  needs_stabilization?: boolean;
  /** Never used for placing: often 0 for every row. */
  start_in_video?: number;
}
