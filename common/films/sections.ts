export interface SectionStyle {
  /** #rrggbb */
  color?: string;
  /** The user gave the section a name or a colour of their own. */
  colorCustomized?: boolean;
  label?: string;
  /** What the footage pool and the footage library call the label. */
  name?: string;
  /** When it was renamed or recoloured last. */
  sectionUpdatedAt?: number;
}

/** A part of the wedding day. */
export interface Section extends SectionStyle {
  id: string;
  /** Seconds of the film's music. */
  start?: number;
  end?: number;
  /** In a footage library: how many files carry the section's tag. */
  fileCount?: number;
  /** In the footage pool: share of the film in per cent. */
  pct?: number;
}
