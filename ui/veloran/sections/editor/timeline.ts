import type { Song } from '../../../../common/films/songs.ts';
import { audibleSongLength, sectionsTimelineLength } from '../../../film/model/sections.ts';
import { musicLength } from '../../../media/playing/model/song-lengths.ts';
import type { SectionsEditorProps } from './given.ts';

/** How the film's time lies on the screen; all in seconds. */
export interface Timeline {
  /** Of the film's music. */
  length: number;
  /** Of the ruler: the whole song where it is trimmed, else the same. */
  span: number;
  /** Where the film's time begins on the ruler. */
  offset: number;
}

/** The song whose trim and fades are set here. */
export const trimmedSong = ({
  songs,
  onSongTrim,
}: Pick<SectionsEditorProps, 'songs' | 'onSongTrim'>): Song | null => {
  const [song] = songs;
  return onSongTrim && song && songs.length === 1 && song.duration > 0 ? song : null;
};

export const timelineOf = (given: SectionsEditorProps): Timeline => {
  const song = trimmedSong(given);
  const total = song ? audibleSongLength(song) : musicLength(given.songs);
  const length = sectionsTimelineLength(total, given.sections);
  return { length, span: song?.duration ?? length, offset: song?.trimStart ?? 0 };
};

/** As a share of the ruler. */
export const placeOf = ({ span, offset }: Timeline, time: number): number =>
  span > 0 ? (time + offset) / span : 0;

export const timeAt = ({ length, span, offset }: Timeline, place: number): number =>
  Math.min(length, Math.max(0, Math.min(1, Math.max(0, place)) * span - offset));
