/** What FFmpeg opens for a film, in its order. */
export type RenderInput =
  | { type: 'song' | 'song2'; name?: string }
  /** A black picture of this size, such as "1920x1080", lasting so many seconds. */
  | { type: 'black'; size?: string; duration?: number }
  /** Named as it went up. */
  | { type: 'clip'; name: string };

/** How the service's film is cut again from the original clips. */
export interface RenderPlan {
  /** From 2 on the graph itself turns the pictures as their cameras were held. */
  version?: number;
  inputs: RenderInput[];
  filter_complex: string;
  /** Where the picture comes from; "[final]:v" without it. */
  map_v?: string;
  /** Where the sound comes from; "0:a" without it. */
  map_a?: string;
  /** The film's seconds. */
  output_sec?: number;
}
