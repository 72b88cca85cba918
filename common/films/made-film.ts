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

/** A clip that was found elsewhere is the same one in the films that were made of it. */
export const withMovedClips = (
  films: Record<string, MadeFilm>,
  moved: ReadonlyMap<string, string>,
): Record<string, MadeFilm> =>
  Object.fromEntries(
    Object.entries(films).map(([jobId, film]) => {
      const clips = Object.entries(film.clips).map(([name, path]) => [
        name,
        moved.get(path) ?? path,
      ]);
      return [jobId, { ...film, clips: Object.fromEntries(clips) }];
    }),
  );
