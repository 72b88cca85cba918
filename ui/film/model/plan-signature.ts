import type { Section } from '../../../common/films/sections.ts';
import type { Song } from '../../../common/films/songs.ts';
import { finite } from '../../media/playing/model/song-lengths.ts';

/** What a cut map depends on: the board's stays good while it is the same. */
export const planInputSignature = (songs: Partial<Song>[], sections: Section[]): string =>
  JSON.stringify([
    songs.map(({ path, selectionRevision, ...song }) => [
      path ?? '',
      finite(selectionRevision),
      finite(song.duration),
      finite(song.trimStart),
      finite(song.trimEnd),
      finite(song.startTime),
      finite(song.fadeIn),
      finite(song.fadeOut),
    ]),
    sections.map(({ id, start, end }) => [id, Number(start), Number(end)]),
  ]);
