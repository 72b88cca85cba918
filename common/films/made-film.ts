import { notedFiles, type SourceFile, type SourceNotes, withNotes } from '../media/source.ts';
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
  /** What its files are known by. */
  sources?: SourceNotes;
}

/** The files on this computer that a film is made of. */
export const sourcesOf = ({ clips, songs, sources }: MadeFilm): SourceFile[] => {
  const music = songs.map(({ path }): SourceFile => ({ path, isSong: true }));
  const paths = [...Object.values(clips), ...music.map(({ path }) => path)];
  return withNotes(paths, notedFiles(sources), music);
};
