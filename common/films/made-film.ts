import type { EditorSongLane } from './editor-clips.ts';

/** A song as a film plays it; it ends with its file where `outSec` is 0. */
export interface MadeSong extends Omit<Required<EditorSongLane>, 'gainDb' | 'kind'> {
  /** Which of its project's songs it was. */
  track: 1 | 2;
}

/** What a media-pool film was made of: it stays so, whatever becomes of the project. */
export interface MadeFilm {
  /** The clips' paths by their names in the film's job. */
  clips: Record<string, string>;
  songs: MadeSong[];
}
