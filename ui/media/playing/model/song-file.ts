import type { Song } from '../../../../common/films/songs.ts';

/** A song file as it was chosen last: chosen again, it may hold something else. */
export type SongFile = Pick<Song, 'path' | 'selectionRevision'>;

/** Of what is kept for it. */
export const songFileKey = ({ path, selectionRevision = 0 }: SongFile): string =>
  JSON.stringify([path, selectionRevision]);

export const isSameFile = (one: SongFile | undefined, other: SongFile | undefined): boolean =>
  one?.path === other?.path && (one?.selectionRevision ?? 0) === (other?.selectionRevision ?? 0);

export const haveSameFiles = (songs: SongFile[], others: SongFile[]): boolean =>
  songs.length === others.length && songs.every((song, index) => isSameFile(song, others[index]));
