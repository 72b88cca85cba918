import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { afterFirst } from '../../film/model/song-list.ts';
import { sectionsForSongs } from '../../film/model/song-sections.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isSameFile } from '../../media/playing/model/song-file.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { createUndoHistory } from '../../shared/undo-history.ts';
import type { CutMap } from '../sections/cut-map.ts';
import type { Music } from './music.ts';

interface Options {
  /** Changes with the same one are taken back together. */
  gesture?: object | null;
}

/** What the user does to the songs, and takes back. */
export interface SongEdits {
  change(edit: (songs: Song[]) => Song[], options?: Options): void;
  undo(): void;
  redo(): void;
  follow(): () => void;
}

/** A shorter film loses sections: they come back with its songs. */
type Step = Pick<FlowState, 'songs' | 'sections' | 'sectionsProposed'>;

/** Of a song's own file; all else is where the user laid it, or follows from the songs around it. */
const OF_ITS_FILE = ['file', 'duration', 'trimStart', 'trimEnd', 'selectionRevision'] as const;

/** What became known of a song, as its length, also holds in the steps before it was known. */
const learnt = (song: Song, before: Song[], now: Song[]): Song => {
  const index = before.findIndex((other) => isSameFile(song, other));
  const [was, is] = [before[index], now[index]];
  if (!was || is?.path !== song.path) return song;
  const news = OF_ITS_FILE.filter((name) => is[name] !== was[name] && song[name] === was[name]);
  return { ...song, ...Object.fromEntries(news.map((name) => [name, is[name]])) };
};

export const createSongEdits = (
  film: FilmStore,
  music: Pick<Music, 'changeSongs'>,
  cutMap: Pick<CutMap, 'changeSections'>,
): SongEdits => {
  const history = createUndoHistory<Step>();
  let lastGesture: object | null = null;
  let isOwn = false;

  const current = (): Step => {
    const { songs, sections, sectionsProposed } = film.getState();
    return { songs, sections, sectionsProposed };
  };

  const apply = (songs: Song[]): void => {
    isOwn = true;
    music.changeSongs(songs);
    isOwn = false;
  };

  const travel = (way: 'undo' | 'redo'): void => {
    lastGesture = null;
    const step = history[way](current());
    if (!step) return;
    apply(step.songs);
    const { sections, sectionsProposed: areProposed } = step;
    if (!deepEqual(film.getState().sections, sections))
      cutMap.changeSections(sections, { areProposed });
  };

  return {
    change: (edit, { gesture = null } = {}) => {
      const before = current();
      const songs = edit(before.songs);
      if (deepEqual(songs, before.songs)) return;
      if (!gesture || gesture !== lastGesture) history.record(before);
      lastGesture = gesture;
      apply(songs);
    },
    undo: () => travel('undo'),
    redo: () => travel('redo'),
    follow: () =>
      film.subscribe((now, before) => {
        if (isOwn || now.songs === before.songs) return;
        history.amend((step) => {
          const read = step.songs.map((song) => learnt(song, before.songs, now.songs));
          const songs = afterFirst(read, step.songs);
          return { ...step, songs, sections: sectionsForSongs(songs, { ...now, ...step }) };
        });
      }),
  };
};
