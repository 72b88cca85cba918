import type { DocumentaryPlan, SoundType } from './documentary.ts';
import type { FootageFile } from './footage.ts';
import type { ScriptState } from './script.ts';
import type { Section } from './sections.ts';
import type { Song } from './songs.ts';

/** The speech that a film is to open with. */
export interface FilmSpeech {
  /** One at most; without any the film opens with its pictures. */
  types: SoundType[];
  /** For what the script's clips were selected, where its user has not looked at them since. */
  selectedFor?: SoundType;
  /** Under the speech; empty without any. */
  music: string;
  recorders: string[];
  /** Null until somebody has chosen: what is proposed first is taken as a whole. */
  script: ScriptState | null;
  /** What the film is made with, as the script editor wrote it last. */
  plan: DocumentaryPlan | null;
  /** The film was made without it: it could not be had then. */
  isLeftOut?: true;
}

/**
 * What a film was made of: written once, when it is asked for, and kept with it. What is set up for the
 * next film is apart from it. A round that got other songs, sections or speech keeps those itself.
 */
export interface MadeOf {
  /** As they were trimmed, placed and mixed. */
  songs: Song[];
  sections: Section[];
  /** As they went up, in the sections that they had. */
  files: FootageFile[];
  speech: FilmSpeech | null;
}
