import { MOST_SONGS } from '../../../film/model/song-list.ts';
import { droppedFilePath } from '../../../media/dropped-files.ts';
import { isMeant } from '../../../shared/keyboard.ts';
import type { SongDesk } from '../song-desk.ts';

const SONG_FILE = /\.(mp3|wav|m4a|aac|flac|ogg)$/i;

/** Songs may be dropped anywhere in the window. */
export const followSongDrops = (
  desk: SongDesk,
  editor: HTMLElement,
  countSongs: () => number,
): (() => void) => {
  const takes = (event: DragEvent) => isMeant(editor, event) && countSongs() < MOST_SONGS;

  const over = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files') || !takes(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const drop = (event: DragEvent) => {
    const paths = Array.from(event.dataTransfer?.files ?? [], (file) => droppedFilePath(file));
    const song = paths.find((path) => SONG_FILE.test(path));
    if (!song || !takes(event)) return;
    event.preventDefault();
    desk.put(countSongs(), song);
  };

  window.addEventListener('dragover', over);
  window.addEventListener('drop', drop);
  return () => {
    window.removeEventListener('dragover', over);
    window.removeEventListener('drop', drop);
  };
};
