import type { BeatMap } from './songs.ts';

/** The service's cut map of the music: which shots a film has, and which section each belongs to. */

export type SlotKind = 'quarter' | 'half' | 'full' | 'bar' | '1.25_bars' | '1.5_bars' | '2_bars';

/** One shot's place in the film. */
export interface ContractSlot {
  /** Seconds of the film. */
  start: number;
  end: number;
  kind?: SlotKind;
  section?: string;
  /** An older name of `section`. */
  section_id?: string;
  section_label?: string;
  index?: number;
  beats?: number;
  /** The music turns here, so a section may begin in the middle of a bar. */
  transition_start?: boolean;
  transition_end?: boolean;
  /** The film opens with it. */
  opening_slot?: boolean;
}

export interface ContentSection {
  id?: string;
  /** An older name of `id`. */
  section_id?: string;
  label?: string;
  name?: string;
  color?: string;
  colorCustomized?: boolean;
  sectionUpdatedAt?: number;
  start?: number;
  end?: number;
  /** As the user drew them. */
  requested_start?: number;
  requested_end?: number;
  /** -1 without slots. */
  slot_start_index?: number;
  slot_count?: number;
  /** How many slots of each kind. */
  counts?: Partial<Record<SlotKind, number>>;
}

/** How a film ends on its song; seconds of the film. */
export interface SongEnding {
  schema: number;
  fps: number;
  /** Black from here on. */
  video_end: number;
  /** Silent from here on. */
  audio_end: number;
  output_end: number;
  /** Where the picture is black because the song pauses. */
  join_blackouts?: { start: number; end: number }[];
}

export interface SongContract {
  slots: ContractSlot[];
  content_sections: ContentSection[];
  slot_count?: number;
  timeline_end?: number;
  song_duration?: number;
  /** Of the song that the map was made for. */
  song?: string;
  bpm?: number;
  song_ending?: SongEnding | null;
  /** A chapter's boundaries stay where the user put them. */
  preserve_requested_boundaries?: boolean;
  /** The song is slow: long shots play in slow motion. */
  auto_slow?: boolean;
  music_analysis?: Partial<BeatMap> | null;
  /** An older name of `music_analysis`. */
  allin1?: Partial<BeatMap> | null;
  ending_policy?: number;
  trailing_silence?: number;
  silence_ranges?: { start: number; end: number }[];
}
