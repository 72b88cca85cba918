/*
 * Takes a song file dropped anywhere in the window and hands it to the desk. While files are
 * dragged over, the first handler only marks the drop as acceptable; the second looks for a song
 * among them and puts it at the index after the last song. The caller must run the returned
 * function to remove both listeners.
 */
import { MOST_SONGS } from '../../../film/model/song-list.ts';
import { droppedPaths } from '../../../media/dropped-files.ts';
import { isMeant } from '../../../shared/keyboard.ts';
import type { SongDesk } from '../song-desk.ts';

const SONG_FILE = /\.(mp3|wav|m4a|aac|flac|ogg)$/i;

export const droppedSong = (dropped: DataTransfer): string | undefined =>
  droppedPaths(dropped, SONG_FILE)[0];

/** Songs may be dropped anywhere in the window. */
export const followSongDrops = (
  desk: SongDesk,
  editor: HTMLElement,
  countSongs: () => number,
): (() => void) => {
  // The songs are counted anew for each event, so the limit also holds for songs added since the
  // listeners were attached.
  const takes = (event: DragEvent) => isMeant(editor, event) && countSongs() < MOST_SONGS;

  const over = (event: DragEvent) => {
    // Until the drop, the browser tells that files are dragged but not their names, so the pattern
    // can't be tested here.
    if (!event.dataTransfer?.types.includes('Files') || !takes(event)) return;
    // Without this the browser would not let the files be dropped here.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const drop = (event: DragEvent) => {
    const song = event.dataTransfer && droppedSong(event.dataTransfer);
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
