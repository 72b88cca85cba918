import type { EditorSongLane } from '../../../common/films/editor-clips.ts';

/** Music that goes on for longer was never fitted to the film: its editor decides. */
const LONGEST_BLACK = 4;

/** As in the film's file, music fades from the last picture on: a song that was shortened does not break off. */
export const fadedUnderBlack = <Song extends EditorSongLane>(
  song: Song,
  pictureEnd: number,
): Song => {
  const { inSec = 0, outSec = 0, tlStartSec = 0, fadeOutSec = 0, kind } = song;
  const black = tlStartSec + outSec - inSec - pictureEnd;
  const isEnding = kind !== 'live' && black <= LONGEST_BLACK;
  return isEnding && black > fadeOutSec ? { ...song, fadeOutSec: black } : song;
};
